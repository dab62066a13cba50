/*
 * Loads the built app again and again with a small and a large library and keeps the best times.
 * The script given to openBuiltApp leaves two performance marks in the page, and measureLoads
 * waits for the later one before it reads both. The small library supplies the host start, the
 * first screen and the floor for the first tile; the large one supplies only the time that is held
 * against this floor.
 */
import type { ProviderServerOptions } from '../provider/startProviderServer';
import type { Figure } from './Bench';
import { openBuiltApp } from './openBuiltApp';

const LOADS = 10;
/**
 * 500 + 480 + 20 make 1,000 items here, and 150,000 + 149,000 + 1,000 make 300,000 below: the two
 * counts that the last figure names.
 */
const SMALL = { channels: 500, movies: 480, series: 20 };
const LARGE = { channels: 150_000, movies: 149_000, series: 1_000 };

/** Marks the tabs, then goes from the sidebar to the first movie as soon as the screen lets one go there. */
function markTheWayToTheFirstTile(): void {
  const press = (key: string) => {
    for (const type of ['keydown', 'keyup']) window.dispatchEvent(new KeyboardEvent(type, { key }));
  };
  const next = () => {
    const isReady = !document.querySelector('[data-testid=splash]');
    const label = document.activeElement?.getAttribute('aria-label') ?? '';
    if (isReady && document.querySelector('[data-testid=home-nav-home]')) {
      // The loop passes here on many frames, so the check keeps the mark at the first of them.
      if (!performance.getEntriesByName('first screen').length) performance.mark('first screen');
      // Titles of movies end with their year.
      if (/\(\d{4}\)$/.test(label)) return performance.mark('first tile');
      // No key is sent until a button whose label ends in ")" exists. From "Home" the way leads
      // right, from anywhere else down, with one press per frame until the focused label ends in a
      // year such as "(1999)".
      if (document.querySelector('[role=button][aria-label$=")"]'))
        press(label === 'Home' ? 'ArrowRight' : 'ArrowDown');
    }
    requestAnimationFrame(next);
  };
  requestAnimationFrame(next);
}

/** Milliseconds from the request of the page, each the best of many loads with the library already there. */
async function measureLoads(size: ProviderServerOptions['size']) {
  const { page, hostStart, reload, close } = await openBuiltApp(size, markTheWayToTheFirstTile);
  try {
    const best = { firstScreen: Number.POSITIVE_INFINITY, firstTile: Number.POSITIVE_INFINITY };
    for (let load = 0; load < LOADS; load++) {
      // A reload gives a new document without marks, so the wait below cannot be met by the load
      // before.
      await reload();
      await page.waitForFunction(() => performance.getEntriesByName('first tile').length > 0);
      const [firstScreen = 0, firstTile = 0] = await page.evaluate(() =>
        ['first screen', 'first tile'].map((name) => performance.getEntriesByName(name)[0]?.startTime ?? 0),
      );
      best.firstScreen = Math.min(best.firstScreen, firstScreen);
      best.firstTile = Math.min(best.firstTile, firstTile);
    }
    return { hostStart, ...best };
  } finally {
    await close();
  }
}

export default async function measureStart(): Promise<Figure[]> {
  const small = await measureLoads(SMALL);
  const large = await measureLoads(LARGE);
  return [
    { what: 'start of the host', took: small.hostStart },
    { what: 'page load to the first screen', took: small.firstScreen },
    {
      what: 'page load to the first focused tile, 300,000 items / 1,000',
      took: large.firstTile,
      floor: small.firstTile,
      limit: 1.5,
    },
  ];
}

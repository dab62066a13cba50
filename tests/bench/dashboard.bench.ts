import { setTimeout as delay } from 'node:timers/promises';
import type { Page } from 'playwright';
import type { Figure } from './Bench';
import { createPatience, LAST_REFRESH_KEY, openBuiltApp } from './openBuiltApp';
import { preparePaintWatch } from './watchPaints';

/** Round between two rails; each of them remembers its tile, so every press moves the focus. */
const ROUND = ['Right', 'Down', 'Right', 'Up', 'Left', 'Down', 'Left', 'Up'];
const PRESSES = 100;
const LONG_AGO = '1000';
/** What the app asks for when it has the library and wants the guide. */
const GUIDE_REQUEST = /guide\.xml|xmltv\.php|get_epg_info/;

/** Walks until `isOver`. */
async function walk(page: Page, isOver: (presses: number) => unknown): Promise<number[]> {
  const watch = await page.evaluateHandle<() => number[]>('watchPaints()');
  const checkPatience = createPatience();
  let presses = 0;
  do {
    checkPatience();
    for (const direction of ROUND) {
      await page.keyboard.press(`Arrow${direction}`);
      await delay(30);
    }
    presses += ROUND.length;
  } while (!(await isOver(presses)));
  const paints = await watch.evaluate((stop) => stop());
  // Whatever has moved no focus was never answered.
  return [...paints, ...Array(presses - paints.length).fill(Number.POSITIVE_INFINITY)];
}

const figures = (when: string, paints: number[]): Figure[] => {
  const sorted = paints.toSorted((a, b) => a - b);
  const share = (part: number) => sorted[Math.floor(sorted.length * part)] ?? Number.NaN;
  return [
    { what: `key press to painted focus, ${when}, median (at most 2 frames, 33 ms)`, took: share(0.5) },
    { what: `95 of 100 presses, ${when} (at most 34 ms)`, took: share(0.95) },
  ];
};

/** Lists that mark what is for adults ask for one. */
async function setPin(page: Page): Promise<void> {
  for (let digit = 0; digit < 8; digit += 1)
    await page.getByRole('button', { name: '1', exact: true }).click();
  for (const name of ['Save PIN code', 'OK']) await page.getByRole('button', { name, exact: true }).click();
}

const PROVIDERS = [
  { type: 'm3u', name: 'a playlist', size: { channels: 5_000, movies: 80_000, series: 5_000 } },
  { type: 'xtream', name: 'an Xtream account', size: { channels: 5_000, movies: 80_000, series: 5_000 } },
  // Its pages have 14 titles, and the app takes 100 pages of a category at most.
  { type: 'stalker', name: 'a portal', size: { channels: 5_000, movies: 5_000, series: 1_000 } },
] as const;

/**
 * The rails of the home screen, first in peace and then while the provider's lists and its guide are taken in again.
 */
export default async function measureDashboard(): Promise<Figure[]> {
  const measured: Figure[] = [];
  for (const provider of PROVIDERS) measured.push(...(await measureProvider(provider)));
  return measured;
}

async function measureProvider({ type, name, size }: (typeof PROVIDERS)[number]): Promise<Figure[]> {
  const { page, provider, keyValueStore, reload, close } = await openBuiltApp(
    size,
    preparePaintWatch,
    false,
    type,
  );
  const hasRefreshed = async () => (await keyValueStore.getItem(LAST_REFRESH_KEY)) !== LONG_AGO;
  try {
    await reload();
    const play = page.getByRole('button', { name: 'Play' });
    const newPin = page.getByText('New PIN', { exact: true });
    await play.or(newPin).first().waitFor();
    if (await newPin.isVisible()) await setPin(page);
    await play.waitFor();
    for (const key of ['Enter', 'ArrowDown']) {
      await page.keyboard.press(key);
      await delay(1_000);
    }
    const quiet = await walk(page, (presses) => presses >= PRESSES);
    const library: number[] = [];
    const guide: number[] = [];
    // Some lists are there after a second.
    while (Math.min(library.length, guide.length) < PRESSES) {
      const asked = provider.requests.length;
      await keyValueStore.setItem(LAST_REFRESH_KEY, LONG_AGO);
      // The app looks whether a refresh is due when it comes back to the screen.
      await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
      const wantsGuide = () => provider.requests.slice(asked).some(({ path }) => GUIDE_REQUEST.test(path));
      library.push(...(await walk(page, wantsGuide)));
      guide.push(...(await walk(page, hasRefreshed)));
    }
    return [
      ...figures(`${name} at rest`, quiet),
      ...figures(`the library of ${name} comes in`, library),
      ...figures(`the guide of ${name} comes in`, guide),
    ];
  } finally {
    await close();
  }
}

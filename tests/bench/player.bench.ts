/*
 * Drives the built app in a browser and times what a viewer waits for: a zap between neighbouring
 * channels, a press on a channel's tile and keys among the player's actions. Channels are opened
 * by link, with ids looked up in the app's own database, and the times are taken inside the page.
 * The parts depend on their order, as each starts where the last one has left the player and the
 * focus.
 */
import { join } from 'node:path';
import Database from 'better-sqlite3';
import type { Page } from 'playwright';
import { CHANNELS_TO_TRY } from '../media/streamsToTry';
import type { AccountRules } from '../provider/AccountConnections';
import type { Figure } from './Bench';
import { openBuiltApp } from './openBuiltApp';
import { preparePaintWatch } from './watchPaints';

declare const watchPaints: () => () => number[];

const ROUNDS = 5;
const KEYS = 40;
/** Each with its neighbour, which the keys lead to and back from. */
const NEIGHBOURS = [
  { what: 'transport stream', name: 'Transport stream', neighbour: 'Transport stream at 10 Mbit/s' },
  { what: 'HLS', name: 'HLS with a key', neighbour: 'HLS behind a redirect' },
] as const;

/** Milliseconds from a key to the first picture of the stream that it leads to. */
function untilPicture(page: Page, key: string): Promise<number> {
  // All of it runs in the page, so the time has no round trips to the browser in it. A zap is
  // noticed by a new video element in place of the old one; where there was none before, the first
  // one counts. The frame callback then waits until a picture is presented.
  return page.evaluate(async (key) => {
    const before = document.querySelector('video');
    const start = performance.now();
    for (const type of ['keydown', 'keyup']) window.dispatchEvent(new KeyboardEvent(type, { key }));
    let video = document.querySelector('video');
    for (; !video || video === before; video = document.querySelector('video'))
      await new Promise((next) => setTimeout(next));
    await new Promise((resolve) => video.requestVideoFrameCallback(resolve));
    return performance.now() - start;
  }, key);
}

/** The best time of a zap back from the neighbour. */
async function zapBack(page: Page): Promise<number> {
  let best = Number.POSITIVE_INFINITY;
  for (let round = 0; round < ROUNDS; round++) {
    await page.waitForTimeout(500);
    // The way to the neighbour is run but its time is dropped. The pauses let each stream play for
    // half a second before the next key.
    await untilPicture(page, 'PageUp');
    await page.waitForTimeout(500);
    best = Math.min(best, await untilPicture(page, 'PageDown'));
  }
  return best;
}

/** What an account for one viewer costs whose server counts the last stream for another half a second. */
async function measureOneViewer(page: Page, account: AccountRules): Promise<Figure> {
  const free = await zapBack(page);
  // Copied out first, since the rules are changed in place on the provider's own object.
  const usual = { connectionLimit: account.connectionLimit, countedSeconds: account.countedSeconds };
  Object.assign(account, { connectionLimit: 1, countedSeconds: 0.5 });
  // Only the extra time counts: 250 ms before and 1,050 ms with the strict rules make 800, which
  // is held against 1,100.
  const took = (await zapBack(page)) - free;
  Object.assign(account, usual);
  return {
    what: 'zap, longer by on an account that is free after 0.5 s / 1.1 s',
    took,
    floor: 1_100,
    limit: 1,
  };
}

/** What it costs that the converter makes whole pictures of two fields. */
async function measureTwoFields(page: Page, tuneIn: (name: string) => Promise<void>): Promise<Figure> {
  const zapTo = async (name: string) => {
    await tuneIn(name);
    const best = await zapBack(page);
    await leave(page);
    return best;
  };
  const took = (await zapTo('Two fields a frame')) - (await zapTo(NEIGHBOURS[0].name));
  return { what: 'zap, longer by to a picture of two fields / 0.4 s', took, floor: 400, limit: 1 };
}

async function leave(page: Page): Promise<void> {
  await page.keyboard.press('Escape');
  // Without this wait the next tuneIn could find the old video, whose time is already above zero,
  // and take it for the new channel.
  await page.waitForFunction(() => !document.querySelector('video'));
}

const focused = (page: Page, name: string) =>
  page.waitForFunction((name) => document.activeElement?.ariaLabel === name, name);

/** How fast the player answers keys while it plays. */
export default async function measurePlayer(): Promise<Figure[]> {
  const app = await openBuiltApp({ channels: 20, movies: 20, series: 0 }, preparePaintWatch, true);
  const { page, provider, dataDirectory, openLink, reload, close } = app;
  const library = new Database(join(dataDirectory, 'databases/velmora_provider_library_v4.db'), {
    readonly: true,
  });
  // With pluck, get returns the id itself and not a row.
  const idOf = library.prepare('SELECT id FROM provider_channels WHERE name = ?').pluck();
  const figures: Figure[] = [];
  try {
    await provider.streams.prepare(...(Object.keys(CHANNELS_TO_TRY) as (keyof typeof CHANNELS_TO_TRY)[]));
    const tuneIn = async (name: string) => {
      openLink(
        `de.orvani.redizevodeziz://top-shelf?kind=live&id=${encodeURIComponent(String(idOf.get(name)))}`,
      );
      // A position above zero means that the stream has begun to play; without a video the value
      // is 0 and the wait goes on.
      await page.waitForFunction(() => (document.querySelector('video')?.currentTime ?? 0) > 0);
    };
    await tuneIn(NEIGHBOURS[0].name);
    figures.push(await measureOneViewer(page, provider.streams.account));
    await leave(page);
    figures.push(await measureTwoFields(page, tuneIn));
    for (const { what, name } of NEIGHBOURS) {
      await tuneIn(name);
      // The floor starts at infinity and falls to the best press on the tile in the rounds below.
      const best = { took: await zapBack(page), floor: Number.POSITIVE_INFINITY };
      await page.keyboard.press('Escape');
      // The home screen has the channel on its first tile now.
      await reload();
      // From Home the keys lead right to Play and down to the tile, so the tile has to be there
      // before they are pressed.
      await focused(page, 'Home');
      await page.getByRole('button', { name, exact: true }).waitFor();
      await page.keyboard.press('ArrowRight');
      await focused(page, 'Play');
      await page.keyboard.press('ArrowDown');
      for (let round = 0; round < ROUNDS; round++) {
        // Escape brings the focus back to the tile, and Enter has to wait for that.
        await focused(page, name);
        await page.waitForTimeout(500);
        best.floor = Math.min(best.floor, await untilPicture(page, 'Enter'));
        await page.keyboard.press('Escape');
      }
      figures.push({ what: `${what}: zap / press on its tile, to the first picture`, ...best, limit: 1.5 });
    }
    // Goes on from the last round, whose Escape has left the player, so that Enter opens the last
    // channel again.
    figures.push(...(await measureOverlayKeys(page)));
  } finally {
    library.close();
    await close();
  }
  return figures;
}

/** From keys among the actions to what they have drawn, and what that costs the running picture. */
async function measureOverlayKeys(page: Page): Promise<Figure[]> {
  await page.keyboard.press('Enter');
  await page.waitForFunction(() => (document.querySelector('video')?.currentTime ?? 0) > 0);
  // Runs 40 steps of 100 ms, thus about 4 s, with or without keys, so that the two counts of
  // dropped pictures can be compared. Right and left alternate, so the focus only goes back and
  // forth.
  const drop = (keys: boolean) =>
    page.evaluate(
      async ([keys, count]) => {
        const dropped = () =>
          document.querySelector('video')?.getVideoPlaybackQuality().droppedVideoFrames ?? 0;
        // The browser's count is a running total for the video, so the earlier drops are
        // subtracted.
        const before = dropped();
        const stop = watchPaints();
        for (let index = 0; index < count; index++) {
          const key = index % 2 ? 'ArrowLeft' : 'ArrowRight';
          if (keys)
            for (const type of ['keydown', 'keyup']) window.dispatchEvent(new KeyboardEvent(type, { key }));
          await new Promise((next) => setTimeout(next, 100));
        }
        return { dropped: dropped() - before, paints: stop() };
      },
      [keys, KEYS] as const,
    );
  const still = await drop(false);
  await page.keyboard.press('Enter');
  await focused(page, 'Pause');
  const busy = await drop(true);
  return [
    {
      what: 'a key among the actions while a channel plays, median (under 34 ms)',
      took: busy.paints[KEYS / 2] ?? 0,
    },
    { what: 'pictures dropped in 4 s with keys', took: busy.dropped },
    { what: 'pictures dropped in 4 s without', took: still.dropped },
  ];
}

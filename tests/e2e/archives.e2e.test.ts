import { test } from 'vitest';
import type { ArchiveName } from '../media/archivesToTry';
import { furnishHomes } from './furnishHomes';
import { openGuideToTry } from './openGuideToTry';

const homes = furnishHomes({ hasStreamsToTry: true });

const patiently = { timeout: 30_000 };

/** Servers that send any part of a programme, each once with one of the players. */
const EVENINGS: readonly [ArchiveName, player: string][] = [
  ['Archive whose clock jumps', 'native'],
  ['Archive cut within a packet', 'vlplayer'],
  ['Archive that ends early', 'native'],
  ['Archive as slow as the clock', 'vlplayer'],
];

test.concurrent.for(EVENINGS)(
  '"%s" plays from the guide on "%s", from any place, to its end and from where it was left',
  {
    timeout: 240_000,
  },
  async ([name, player], context) => {
    const { expect } = context;
    const { page, remote, viewer, restart } = await homes.open(context, {
      change: (store) =>
        void store
          .prepare('INSERT OR REPLACE INTO items (key, value) VALUES (?, ?)')
          .run('vl.v4.settings.player-type', player),
    });
    const focused = () => page.evaluate(() => document.activeElement?.ariaLabel ?? '');
    await openGuideToTry(page, remote, expect);
    await page.getByRole('button', { name: 'Transport stream' }).first().waitFor();
    const down = async () => {
      if (!(await focused()).startsWith(`${name}, `)) await remote.press('ArrowDown');
      return focused();
    };
    await expect.poll(down, { ...patiently, interval: 60 }).toMatch(new RegExp(`^${name}, .*live now$`));
    await remote.press('ArrowLeft');
    await expect.poll(focused).toMatch(/available for catchup$/);
    const past = await focused();
    await remote.press('Enter');

    /** The picture shows the seconds of its minute. Some servers lead a little before the place. */
    const shows = (watching: typeof viewer, place: number) =>
      expect
        .poll(async () => ((await watching.look())?.second ?? -100) - (place % 60), patiently)
        .toSatisfy((ahead) => ahead > -5 && ahead < 12);
    await shows(viewer, 0);
    await remote.press('Enter');
    await remote.waitFor('Pause');
    await remote.press('ArrowDown', ...Array(62).fill('ArrowRight'), 'Enter');
    await shows(viewer, 620);
    await remote.press(...Array(30).fill('ArrowLeft'), 'Enter');
    await shows(viewer, 320);
    await remote.press('Escape', 'Escape');
    await expect.poll(focused, patiently).toBe(past);

    const next = await restart();
    await next.remote.press('ArrowRight');
    await next.remote.moveTo('Down', past.slice(`${name}, `.length).replace(/, from .*/, ''));
    await next.remote.press('Enter');
    await shows(next.viewer, 320);
    await next.remote.press('Enter');
    await next.remote.waitFor('Pause');
    const video = next.page.locator('video');
    const left = await video.evaluate((element: HTMLVideoElement) => element.duration - element.currentTime);
    await next.remote.press('ArrowDown', ...Array(Math.floor(left / 10)).fill('ArrowRight'), 'Enter');
    await expect
      .poll(() => video.evaluate((element: HTMLVideoElement) => element.ended), { timeout: 60_000 })
      .toBe(true);
    expect(await next.page.getByTestId('player-failure').count()).toBe(0);
  },
);

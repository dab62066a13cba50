import { test } from 'vitest';
import { buildLibraryKey } from '../../src/library/keys/libraryKey';
import { pastProgramme } from '../media/usualStreams';
import { ONE_VIEWER } from '../provider/AccountConnections';
import { furnishHomes } from './furnishHomes';
import { openGuideToTry } from './openGuideToTry';
import { SeekBar } from './SeekBar';

const ARCHIVES = { native: 'Archive without a length', vlplayer: 'Archive in minutes' } as const;
const homes = furnishHomes({ hasStreamsToTry: true, account: ONE_VIEWER }, async () => {
  for (const name of Object.values(ARCHIVES))
    await pastProgramme(name, { startMs: 0, seconds: 1 }).prepare?.();
});
const patiently = { timeout: 60_000 };

test.for(['native', 'vlplayer'] as const)(
  'people go where they like in a programme that comes from one end to the other: %s',
  {
    timeout: 300_000,
  },
  async (player, context) => {
    const name = ARCHIVES[player];
    const { expect } = context;
    const { provider } = homes;
    let profile = '';
    const { page, remote, viewer, openLink } = await homes.open(context, {
      change(store) {
        const current = "SELECT value FROM items WHERE key = 'vl.v4.current-provider'";
        profile = String(store.prepare(current).pluck().get());
        store
          .prepare('INSERT OR REPLACE INTO items (key, value) VALUES (?, ?)')
          .run('vl.v4.settings.player-type', player);
      },
    });
    const focused = () => page.evaluate(() => document.activeElement?.ariaLabel ?? '');
    const id = provider.idOf(name);
    const now = Date.now();
    const programmes = [...provider.catalogue.programmes(id, now - 86_400_000, now)];
    const { title, startMs, endMs } = programmes.findLast((programme) => programme.endMs <= now)!;

    await openGuideToTry(page, remote, expect);
    await expect
      .poll(async () => {
        await remote.press('ArrowDown');
        return focused();
      }, patiently)
      .toMatch(new RegExp(`^${name}, .*live now$`));
    await expect
      .poll(async () => {
        await remote.press('ArrowLeft');
        return focused();
      }, patiently)
      .toContain(`${name}, ${title}`);
    await remote.press('Enter');

    const bar = new SeekBar({ page, remote, viewer }, expect);
    const sees = async (from: number, to: number) => {
      await bar.shows(from, to);
      expect(provider.streams.account.mostAtOnce).toBe(1);
    };

    // Each place at seconds of its own: a picture that stands still would pass for the next one.
    await sees(0, 20);
    await bar.move(630);
    await sees(630, 655);
    await bar.move(-270);
    await sees(360, 385);
    await remote.press('Escape', 'Escape');
    await expect.poll(focused, patiently).toContain(title);
    // The place is known once it is stored, and nobody is back sooner.
    await page.waitForTimeout(1000);

    const recording = `${buildLibraryKey(profile, 'live', String(id))}_catchup_${startMs}`;
    openLink(`de.orvani.redizevodeziz://top-shelf?kind=recent&id=${encodeURIComponent(recording)}`);
    await sees(360, 410);
    const length = (endMs - startMs) / 1000;
    await bar.move(length);
    // The address names the minute, and a busy computer may be late with the rest of it.
    await sees(length - 60, length);
    await expect.poll(() => bar.place(), { timeout: 90_000 }).toBe(length);
    await expect.poll(() => viewer.isMoving()).toBe(false);
    expect((await viewer.look())?.second).toBeGreaterThan(55);
    expect(await page.getByTestId('player-failure').count()).toBe(0);
  },
);

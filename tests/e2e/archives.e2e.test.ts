/*
 * Plays past programmes from the guide and checks that jumps, the end and a later return work,
 * however the server treats its archive. `playLastProgramme` brings each test as far as the chosen
 * programme starting, and hands back `shows`, which compares a place in seconds with the second
 * told by the picture itself. From there the tests steer with the remote, ten seconds to each
 * arrow press on the seek bar. They share the provider of `homes`, so its list of requests holds
 * those of every test here.
 */
import { type TestContext, test } from 'vitest';
import type { ArchiveName } from '../media/archivesToTry';
import { pastProgramme } from '../media/usualStreams';
import { furnishHomes } from './furnishHomes';
import { openGuideToTry } from './openGuideToTry';

const WITH_LOST_MINUTES: ArchiveName = 'Archive with lost minutes';
const WITHOUT_A_MINUTE: ArchiveName = 'Archive without a minute';
const homes = furnishHomes({ hasStreamsToTry: true }, async () => {
  for (const name of [WITH_LOST_MINUTES, WITHOUT_A_MINUTE])
    await pastProgramme(name, { startMs: 0, seconds: 1 }).prepare?.();
});

const patiently = { timeout: 60_000 };

/** Servers that send any part of a programme, each once with one of the players. */
const EVENINGS: readonly [ArchiveName, player: string][] = [
  ['Archive whose clock jumps', 'native'],
  ['Archive cut within a packet', 'vlplayer'],
  ['Archive that ends early', 'native'],
  ['Archive as slow as the clock', 'vlplayer'],
];

/** Turns on the last programme of the channel, from the guide. */
async function playLastProgramme(context: TestContext, name: ArchiveName, player: string) {
  const { expect } = context;
  const home = await homes.open(context, {
    // The player is chosen in the stored settings, not through the app's screens. REPLACE lets the
    // row win over one that has the same key already.
    change: (store) =>
      void store
        .prepare('INSERT OR REPLACE INTO items (key, value) VALUES (?, ?)')
        .run('vl.v4.settings.player-type', player),
  });
  const { page, remote } = home;
  const focused = () => page.evaluate(() => document.activeElement?.ariaLabel ?? '');
  await openGuideToTry(page, remote, expect);
  await page.getByRole('button', { name: 'Transport stream' }).first().waitFor();
  // Looks before it presses, so the focus stays put once it is on the channel, and polling again
  // does no harm.
  const down = async () => {
    if (!(await focused()).startsWith(`${name}, `)) await remote.press('ArrowDown');
    return focused();
  };
  await expect.poll(down, { ...patiently, interval: 60 }).toMatch(new RegExp(`^${name}, .*live now$`));
  // Left of what is live now lies the programme before it, the last one that is over.
  await remote.press('ArrowLeft');
  await expect.poll(focused).toMatch(/available for catchup$/);
  // Kept before the player opens: the tests compare the focus with it after leaving, and cut the
  // programme's title out of it.
  const past = await focused();
  await remote.press('Enter');
  /** The picture shows the seconds of its minute. Some servers lead a little before the place. */
  const shows = (watching: typeof home.viewer, place: number) =>
    expect
      .poll(async () => ((await watching.look())?.second ?? -100) - (place % 60), patiently)
      .toSatisfy((ahead) => ahead > -5 && ahead < 12);
  // `shows` takes the viewer as an argument because a restart brings another one.
  return { ...home, focused, past, shows };
}

test.concurrent.for(EVENINGS)(
  '"%s" plays from the guide on "%s", from any place, to its end and from where it was left',
  {
    timeout: 240_000,
  },
  async ([name, player], context) => {
    const { expect } = context;
    const { remote, viewer, restart, focused, past, shows } = await playLastProgramme(context, name, player);
    await shows(viewer, 0);
    await remote.press('Enter');
    await remote.waitFor('Pause');
    // 62 presses of ten seconds lead to 620, which is second 20 of its minute; `shows` then
    // accepts seconds 16 to 31.
    await remote.press('ArrowDown', ...Array(62).fill('ArrowRight'), 'Enter');
    await shows(viewer, 620);
    // 30 presses back are 300 seconds, from 620 to 320. The focus is still on the bar, so no
    // ArrowDown comes first.
    await remote.press(...Array(30).fill('ArrowLeft'), 'Enter');
    await shows(viewer, 320);
    await remote.press('Escape', 'Escape');
    await expect.poll(focused, patiently).toBe(past);

    const next = await restart();
    await next.remote.press('ArrowRight');
    // Leaves the bare title: the channel's name goes from the front, and everything from ", from "
    // on goes from the end.
    await next.remote.moveTo('Down', past.slice(`${name}, `.length).replace(/, from .*/, ''));
    await next.remote.press('Enter');
    // Nobody has sought in this new start, so the place must come from what was stored before it.
    await shows(next.viewer, 320);
    await next.remote.press('Enter');
    await next.remote.waitFor('Pause');
    const video = next.page.locator('video');
    const left = await video.evaluate((element: HTMLVideoElement) => element.duration - element.currentTime);
    // Rounded down so as to stop short of the end: with 1234 seconds left, 123 presses leave about
    // 4 to play.
    await next.remote.press('ArrowDown', ...Array(Math.floor(left / 10)).fill('ArrowRight'), 'Enter');
    await expect
      .poll(() => video.evaluate((element: HTMLVideoElement) => element.ended), { timeout: 60_000 })
      .toBe(true);
    expect(await next.page.getByTestId('player-failure').count()).toBe(0);
  },
);

// The two players take turns. Both ask the shared provider for the same file, so side by side they
// would disturb each other's count of questions.
test.for(['native', 'vlplayer'])(
  'a programme of which minutes are lost is over where it ends, and nobody asks for more: %s',
  { timeout: 240_000 },
  async (player, context) => {
    const { expect } = context;
    const { page, remote, viewer, shows } = await playLastProgramme(context, WITH_LOST_MINUTES, player);
    // The slash in front keeps an id from matching the tail of a longer one, as 12 would match
    // 112.
    const file = `/${homes.provider.idOf(WITH_LOST_MINUTES)}.ts`;
    const questions = () => homes.provider.requests.filter(({ path }) => path.endsWith(file)).length;
    await shows(viewer, 0);
    await remote.press('Enter');
    await remote.waitFor('Pause');
    // Another part, and then its last seconds.
    await remote.press('ArrowDown', ...Array(30).fill('ArrowRight'), 'Enter');
    await shows(viewer, 300);
    // What has not arrived yet is asked for anew.
    const video = page.locator('video');
    // Zero while nothing is buffered, since `end(-1)` would throw.
    const secondsThere = () =>
      video.evaluate(
        ({ buffered }: HTMLVideoElement) => buffered.length && buffered.end(buffered.length - 1),
      );
    await expect.poll(secondsThere, patiently).toBeGreaterThan(60);
    await remote.press(...Array(6).fill('ArrowRight'), 'Enter');
    // Counted after the last jump, so that only questions asked from here to the end and in the
    // pause after it make a difference.
    const asked = questions();
    const hasEnded = () => video.evaluate((element: HTMLVideoElement) => element.ended);
    await expect.poll(hasEnded, { timeout: 60_000 }).toBe(true);
    // A player that took it for broken would begin again.
    await page.waitForTimeout(5000);
    expect(await hasEnded()).toBe(true);
    expect(questions()).toBe(asked);
    expect(await page.getByTestId('player-failure').count()).toBe(0);
  },
);

test.for(['native', 'vlplayer'])(
  'whoever goes to a minute that is lost sees the next: %s',
  { timeout: 240_000 },
  async (player, context) => {
    const { expect } = context;
    const { page, remote, viewer, shows } = await playLastProgramme(context, WITHOUT_A_MINUTE, player);
    await shows(viewer, 0);
    await remote.press('Enter');
    await remote.waitFor('Pause');
    // 122 presses lead to 1220 seconds, or 20:20, inside the lost minute. The next one begins at
    // 21:00, hence the clock and the second 0 expected below.
    await remote.press('ArrowDown', ...Array(122).fill('ArrowRight'), 'Enter');
    await expect.poll(() => page.getByTestId('player-current-time').textContent()).toMatch(/^21:/);
    await shows(viewer, 0);
    expect(await page.getByTestId('player-failure').count()).toBe(0);
  },
);

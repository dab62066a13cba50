import { flushSync } from 'react-dom';
import { beforeEach, expect, test, vi } from 'vitest';
import { androidTv } from '../../../tests/androidTv';
import { installShellDevice } from '../../../tests/stage/installShellDevice';
import { screen } from '../../../tests/stage/player/scriptedScreen';
import type { LibraryChannel } from '../../library/libraryTypes';

installShellDevice(androidTv());
vi.mock('../../ui/ui', async (importOriginal) => {
  const { withScriptedPlayers } = await import('../../../tests/stage/player/scriptedScreen');
  return withScriptedPlayers(await importOriginal<object>());
});
await import('../../core/i18n/translationService');
const { focusSeekBar } = await import('../../../tests/stage/player/focusSeekBar');
const { mountPlayer } = await import('../../../tests/stage/player/mountPlayer');
const { generateCatchupUrl } = await import('../../library/catchup/generateCatchupUrl');
const { buildCatchupPlaybackStream } = await import('../../library/playback/buildCatchupPlaybackStream');
const { navigateToPlayer, playerPresentation } = await import('../../state/playback/playerPresentation');
const { pressRemoteKey, rootNavigation } = await import('../../ui/ui');

const MINUTE = 60;
const START = Date.UTC(2025, 2, 3, 20, 15);
const LENGTH = 15 * MINUTE;

/** How its address names a place. */
const CHANNELS = {
  minutes: { streamId: 12, catchupTimeZone: 'UTC' },
  seconds: { catchupId: 'shift' },
};
let channel: LibraryChannel;
const places: number[] = [];
let lookups = 0;
const getCatchupUrl = (_: LibraryChannel, from: number | Date, to: number | Date) => {
  lookups += 1;
  return generateCatchupUrl(channel, from, to, 'http://tv', 'a', 'b', { type: channel.catchupId });
};
const { playback } = mountPlayer({
  collections: {
    addRecentlyWatched: async () => {},
    updatePlaybackPosition: async (_, position) => void places.push(position / 1000),
  },
  guide: { getCatchupUrl },
  access: { getChannelById: async () => channel as never },
});

/** What the player is asked for: the start in the address, or its seconds since the programme's, and the place in there. */
const asked = () => {
  const { source, currentTime } = screen.player!;
  const [, minute, second] = /:20-(\d+)|utc=(\d+)/.exec(source?.url ?? '') ?? [];
  return [minute ? Number(minute) - 15 : Number(second) - START / 1000, currentTime];
};
const load = (beginning: string) => {
  flushSync(() =>
    screen.player?.report('sourceLoad', { audioTracks: [], subtitleTracks: [], videoTracks: [], beginning }),
  );
  flushSync(() => screen.showFirstFrame?.());
};
const report = (currentTime: number) =>
  flushSync(() => screen.player?.report('timeUpdate', { currentTime, bufferedPosition: currentTime }));
const shown = () => document.querySelector('[data-testid=player-current-time]')?.textContent;

async function open(
  form: keyof typeof CHANNELS,
  resumeAt = 0,
  providerId = 'tv',
  answer = () => load('the beginning'),
) {
  channel = { id: 'tv:live:1', providerId, name: 'One', url: 'http://tv/1', tvArchive: 1, ...CHANNELS[form] };
  const program = { id: 'p', channelId: channel.id, title: 'Film', start: START, end: START + LENGTH * 1000 };
  const catchupUrl = getCatchupUrl(channel, program.start, program.end)!;
  const stream = buildCatchupPlaybackStream({ channel, program, catchupUrl });
  playback.playStream({ ...stream, resumePosition: resumeAt * 1000 });
  navigateToPlayer(rootNavigation, { returnTab: 'home' });
  await expect.poll(() => screen.player?.source?.url).toBe(catchupUrl);
  answer();
}

/** Steps of ten seconds, from the seek bar. */
async function seekBy(steps: number): Promise<void> {
  await focusSeekBar();
  for (let step = 0; step < Math.abs(steps); step++) pressRemoteKey(steps > 0 ? 'ArrowRight' : 'ArrowLeft');
  pressRemoteKey('Enter');
}

async function leave(): Promise<void> {
  playback.stopStream();
  rootNavigation.resetRoot({ index: 0, routes: [{ name: 'Home' }] });
  await expect.poll(() => playerPresentation.getSnapshot().mode).toBe('hidden');
  screen.player = undefined;
  places.length = 0;
}
beforeEach(leave);

test.each([
  ['minutes', [10, 42]],
  ['seconds', [642, 0]],
] as const)(
  'a recording goes on where it was left, on a server whose addresses name %s',
  async (form, expected) => {
    await open(form, 642);
    await expect.poll(() => screen.player?.currentTime).toBe(642);
    screen.player?.report('placeMissing', { wanted: 642, present: 5 });
    await expect.poll(asked).toEqual(expected);
    load('its middle');
    report(expected[1] + 1);
    await expect.poll(() => places).toEqual([643]);
    expect(shown()).toBe('10:43');
  },
);

test('a place before the part that plays is asked for as well, and the end of a programme is no beginning', async () => {
  await open('minutes');
  report(3);
  screen.player?.report('placeMissing', { wanted: 600, present: 60 });
  await expect.poll(asked).toEqual([10, 0]);
  load('its middle');
  report(2);
  await expect.poll(shown).toBe('10:02');
  await seekBy(-30);
  await expect.poll(asked).toEqual([5, 2]);
  load('its first half');
  report(3);
  screen.player?.report('placeMissing', { wanted: 600, present: 60 });
  await expect.poll(asked).toEqual([14, 58]);
});

test('a programme is over where its server has no more of it', async () => {
  await open('minutes');
  report(3);
  screen.player?.report('placeMissing', { wanted: 600, present: 60 });
  await expect.poll(asked).toEqual([10, 0]);
  load('its middle');
  report(2);
  await expect.poll(shown).toBe('10:02');
  // It has lost three minutes.
  Object.assign(screen.player!, { duration: 120 });
  flushSync(() => screen.player?.report('ended', undefined));
  await expect.poll(shown).toBe('15:00');
});

const refuse = () => screen.player?.report('status', { status: 'error', error: { message: 'HTTP 404' } });

test('where its server has lost the minute, the next plays that is there, or what played before', async () => {
  await open('minutes');
  report(3);
  screen.player?.report('placeMissing', { wanted: 310, present: 60 });
  await expect.poll(asked).toEqual([5, 10]);
  refuse();
  await expect.poll(asked).toEqual([6, 0]);
  refuse();
  await expect.poll(asked).toEqual([8, 0]);
  load('its middle');
  report(2);
  await expect.poll(shown).toBe('08:02');
  screen.player?.report('placeMissing', { wanted: 300, present: 60 });
  // The last minutes are gone.
  for (const minute of [13, 14]) {
    await expect.poll(asked).toEqual([minute, 0]);
    refuse();
  }
  await expect.poll(asked).toEqual([9, 0]);
  load('its middle');
  // Back to where all is lost up to what plays.
  report(2);
  await seekBy(-12);
  await expect.poll(asked).toEqual([7, 2]);
  refuse();
  await expect.poll(asked).toEqual([8, 0]);
  refuse();
  await expect.poll(asked).toEqual([9, 0]);
});

test('a programme whose first minute is lost begins with the next, and one that is gone is soon given up', async () => {
  await open('seconds', 0, 'tv', refuse);
  await expect.poll(asked).toEqual([MINUTE, 0]);
  for (const minute of [3, 7]) {
    refuse();
    await expect.poll(asked).toEqual([minute * MINUTE, 0]);
  }
  refuse();
  // Another try begins with the beginning.
  await expect.poll(asked).toEqual([0, 0]);
  refuse();
  await expect.poll(() => document.body.textContent).toContain('Reconnecting');
});

test('a recording that is gone from its middle on keeps the place, also where its first minute was lost', async () => {
  await open('seconds', 0, 'tv', refuse);
  await expect.poll(asked).toEqual([MINUTE, 0]);
  load('its first minutes');
  report(240);
  await expect.poll(shown).toBe('05:00');
  const before = screen.player;
  screen.player?.report('status', { status: 'error', error: { message: 'The stream has broken off' } });
  await expect.poll(() => screen.player !== before).toBe(true);
  for (const minute of [5, 9]) {
    refuse();
    await expect.poll(asked).toEqual([minute * MINUTE, 0]);
  }
  refuse();
  await expect.poll(asked).toEqual([5 * MINUTE, 0]);
});

test('a place that what plays leads to sooner is waited for', async () => {
  await open('minutes');
  report(3);
  const before = lookups;
  screen.player?.report('placeMissing', { wanted: 119, present: 61 });
  await expect.poll(() => lookups).toBeGreaterThan(before);
  flushSync(() => {});
  expect(asked()).toEqual([0, 0]);
});

test('a server that sends its beginning for any place is believed, and not asked again', async () => {
  const deafProvider = crypto.randomUUID();
  await open('minutes', 0, deafProvider);
  report(3);
  screen.player?.report('placeMissing', { wanted: 600, present: 60 });
  await expect.poll(asked).toEqual([10, 0]);
  load('the beginning');
  report(2);
  await expect.poll(shown).toBe('00:02');
  await leave();
  await open('minutes', 642, deafProvider);
  await expect.poll(() => screen.player?.currentTime).toBe(642);
  const before = lookups;
  screen.player?.report('placeMissing', { wanted: 642, present: 60 });
  await expect
    .poll(() => {
      report(61);
      return shown();
    })
    .toBe('01:01');
  expect(lookups).toBe(before);
});

test('a part that is refused after midnight is asked for once more, from where the channel lies now', async () => {
  await open('minutes');
  report(3);
  screen.player?.report('placeMissing', { wanted: 642, present: 60 });
  await expect.poll(asked).toEqual([10, 42]);
  channel = { ...channel, url: 'http://tv/1?new' };
  const refused = screen.player;
  screen.player?.report('status', { status: 'error', error: { message: 'HTTP 403' } });
  await expect.poll(() => screen.player !== refused && asked()[0]).toBe(0);
  load('the beginning');
  await expect.poll(asked).toEqual([0, 642]);
  screen.player?.report('placeMissing', { wanted: 642, present: 5 });
  await expect.poll(asked).toEqual([10, 42]);
});

test('a recording keeps the place just chosen when people go from there to what is on now', async () => {
  await open('minutes');
  report(3);
  await seekBy(60);
  await expect.poll(asked).toEqual([0, 603]);
  pressRemoteKey('ArrowUp');
  await expect.poll(() => document.activeElement?.ariaLabel).toBe('Pause');
  pressRemoteKey('ArrowRight');
  await expect.poll(() => document.activeElement?.ariaLabel).toBe('Live');
  pressRemoteKey('Enter');
  await expect.poll(() => screen.player?.source?.url).toBe(channel.url);
  expect(places).toEqual([3, 603]);
});

import { flushSync } from 'react-dom';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { androidTv } from '../../../tests/androidTv';
import { installShellDevice } from '../../../tests/stage/installShellDevice';
import { screen } from '../../../tests/stage/player/scriptedScreen';
import type { LibraryChannel, LibraryMovie } from '../../library/libraryTypes';
import type { PlaybackStream } from '../../library/playback/PlaybackStream';

installShellDevice(androidTv());
vi.mock('../../ui/ui', async (importOriginal) => {
  const { withScriptedPlayers } = await import('../../../tests/stage/player/scriptedScreen');
  return withScriptedPlayers(await importOriginal<object>());
});
await import('../../core/i18n/translationService');
const { clock } = await import('../../native/clock');
const { mountPlayer } = await import('../../../tests/stage/player/mountPlayer');
const { buildCatchupPlaybackStream } = await import('../../library/playback/buildCatchupPlaybackStream');
const { channelToPlaybackStream } = await import('../../library/playback/channelToPlaybackStream');
const { movieToPlaybackStream } = await import('../../library/playback/movieToPlaybackStream');
const { navigateToPlayer, playerPresentation } = await import('../../state/playback/playerPresentation');
const { pressRemoteKey, rootNavigation } = await import('../../ui/ui');

const HOUR_MS = 3_600_000;
let token = 'old';
let presses = 0;
const film = (): LibraryMovie => ({
  ...{ id: 'tv:movie:1', providerId: 'tv', name: 'Salt', streamUrl: `http://tv/1.mp4?${token}` },
});
const channel = (): LibraryChannel => ({
  ...{ id: 'tv:live:1', providerId: 'tv', name: 'One', url: `http://tv/1.ts?${token}`, tvArchive: 1 },
});
const getCatchupUrl = ({ url }: LibraryChannel, start: number | Date) =>
  `${url}&utc=${start}&press=${++presses}`;
const renewals: string[] = [];
let links = 0;
/** By another television with the same account. */
let isTaken = false;
const { playback, announceCatalogue } = mountPlayer({
  resolveStream: async (stream, _signal, isRenewal) => {
    if (isRenewal && isTaken) throw new Error('provider authentication failed');
    return stream.playbackLocator ? { ...stream, url: `http://portal/${++links}.ts` } : stream;
  },
  renewPlaylist: async (profileId) => void renewals.push(profileId),
  guide: { getCatchupUrl },
  access: { getChannelById: async () => channel() as never, getMovieById: async () => film() as never },
});

const played = () => screen.player?.source?.url;
const fail = (message: string) =>
  flushSync(() => screen.player!.report('status', { status: 'error', error: { message } } as never));
const watch = (seconds: number) => {
  const player = screen.player!;
  player.duration = 3600;
  flushSync(() => player.report('sourceLoad', { audioTracks: [], subtitleTracks: [], videoTracks: [] }));
  flushSync(() => screen.showFirstFrame?.());
  flushSync(() => player.report('timeUpdate', { currentTime: seconds, bufferedPosition: seconds }));
};

async function open(stream: PlaybackStream, url = stream.url): Promise<void> {
  playback.playStream(stream);
  navigateToPlayer(rootNavigation, { returnTab: 'home' });
  await expect.poll(played).toBe(url);
}

const isAsked = () => document.activeElement?.ariaLabel === 'Try again';

beforeEach(async () => {
  vi.restoreAllMocks();
  playback.stopStream();
  rootNavigation.resetRoot({ index: 0, routes: [{ name: 'Home' }] });
  await expect.poll(() => playerPresentation.getSnapshot().mode).toBe('hidden');
  screen.player = undefined;
  token = 'old';
});

test('a film that is refused in its middle goes on there at its new address', async () => {
  await open(movieToPlaybackStream(film()));
  watch(600);
  token = 'new';
  fail('HTTP 403');
  await expect.poll(played).toBe('http://tv/1.mp4?new');
  watch(0);
  expect(screen.player?.currentTime).toBe(600);
});

test.each([
  ['HTTP 404', 600, 1],
  ['HTTP 502', 0, 1],
  ['The server does not answer', 0, 1],
  ['The server does not answer', 600, 0],
  ['no audio or video', 0, 0],
])('after "%s" at second %i the playlist is read anew %i times', async (message, second, times) => {
  await open(movieToPlaybackStream(film()));
  if (second > 0) watch(second);
  renewals.length = 0;
  fail(message);
  expect(renewals).toHaveLength(times);
});

test('a recording plays at another address once its channel has one, and not for a new time of the press', async () => {
  const program = { id: 'p', channelId: '1', title: 'News', start: 0, end: HOUR_MS };
  const catchupUrl = getCatchupUrl(channel(), 0);
  await open(buildCatchupPlaybackStream({ channel: channel(), program, catchupUrl }));
  fail('HTTP 403');
  await expect.poll(isAsked).toBe(true);
  announceCatalogue();
  await clock.yieldToUi();
  expect(played()).toBe(catchupUrl);
  token = 'new';
  announceCatalogue();
  await expect.poll(played).toMatch(/^http:\/\/tv\/1\.ts\?new&utc=0/);
});

test('what was refused long ago waits for people, and takes the address that the library has by then', async () => {
  await open(channelToPlaybackStream(channel()));
  fail('HTTP 403');
  await expect.poll(isAsked).toBe(true);
  const later = clock.monotonicNow() + HOUR_MS;
  vi.spyOn(clock, 'monotonicNow').mockReturnValue(later);
  token = 'new';
  announceCatalogue();
  await clock.yieldToUi();
  expect([played(), isAsked()]).toEqual(['http://tv/1.ts?old', true]);
  pressRemoteKey('Enter');
  await expect.poll(played).toBe('http://tv/1.ts?new');
});

const LOCATOR = { source: 'stalker-api', section: 'live', remoteId: '1' } as const;
const portalChannel = () => ({ ...channelToPlaybackStream(channel()), url: '', playbackLocator: LOCATOR });

test.each(['HTTP 403', 'no audio or video'])(
  'a portal is asked for another address once where that of a stream that has played gives "%s"',
  async (answer) => {
    links = 0;
    await open(portalChannel(), 'http://portal/1.ts');
    watch(600);
    const broken = screen.player;
    fail('The stream has broken off');
    await expect.poll(() => screen.player !== broken && played()).toBe('http://portal/1.ts');
    fail(answer);
    await expect.poll(played).toBe('http://portal/2.ts');
    // This one never plays.
    fail('HTTP 403');
    await expect.poll(isAsked).toBe(true);
    expect(links).toBe(2);
  },
);

test('a film of a portal goes on at its other address where it was', async () => {
  links = 0;
  const locator = { source: 'stalker-api', section: 'vod', remoteId: '1' } as const;
  await open({ ...movieToPlaybackStream(film()), url: '', playbackLocator: locator }, 'http://portal/1.ts');
  watch(600);
  fail('HTTP 403');
  await expect.poll(played).toBe('http://portal/2.ts');
  watch(0);
  expect(screen.player?.currentTime).toBe(600);
});

test('a portal is not asked for another address while its server is only away for a moment', async () => {
  links = 0;
  await open(portalChannel(), 'http://portal/1.ts');
  watch(600);
  const before = screen.player;
  fail('The server does not answer');
  await expect.poll(() => screen.player !== before && played()).toBe('http://portal/1.ts');
  expect(links).toBe(1);
});

test('where another television has the account by now, people decide', async () => {
  links = 0;
  await open(portalChannel(), 'http://portal/1.ts');
  watch(600);
  isTaken = true;
  onTestFinished(() => {
    isTaken = false;
  });
  fail('HTTP 403');
  await expect.poll(isAsked).toBe(true);
  expect(document.body.textContent).toContain('HTTP 403');
  pressRemoteKey('Enter');
  await expect.poll(played).toBe('http://portal/2.ts');
});

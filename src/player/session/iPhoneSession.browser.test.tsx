import { type ComponentProps, useLayoutEffect } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { androidTv } from '../../../tests/androidTv';
import { installShellDevice } from '../../../tests/stage/installShellDevice';
import { ScriptedPreparation } from '../../../tests/stage/ScriptedPreparation';
import type { PlaybackStream } from '../../library/playback/PlaybackStream';
import type { VLPlayerKitExternalPlaybackHandoff } from '../../native/playerKit';
import type { StrataTSPlayerViewProps } from '../../native/strataTSPlayer';
import type { VLPlayerKitView } from '../../ui/ui';

/** An iPhone with both of its players, which play nothing and tell what they are asked. */
const log: string[] = [];
const device = new ScriptedPreparation(log);
const handoff = { playbackSuppressed: true, inlineAudioMuted: true, inputReleased: true, generation: 1 };
let kit: ComponentProps<typeof VLPlayerKitView> | null = null;
let ownPlayer: StrataTSPlayerViewProps | null = null;
installShellDevice(androidTv({ platformOS: 'ios', isTV: false, isAndroidTV: false, raw: {} }), {
  airPlayRoutePicker: { RoutePicker: () => null },
  playerKit: {
    pauseVLPlayerKitForExternalPlayback: async () => handoff as VLPlayerKitExternalPlaybackHandoff,
    resumeVLPlayerKitAfterExternalPlayback: async () => log.push('back in the app'),
  },
  preparedAirPlay: device.module,
  preparedPictureInPicture: device.module,
  strataTSPlayer: { stopAllNativePlayers: async () => log.push('players end') > 0 },
  strataTSPlayerView: (props) => {
    useLayoutEffect(() => {
      ownPlayer = props;
      return () => {
        ownPlayer = null;
      };
    });
    return null;
  },
});
vi.mock('../../ui/ui', async (importOriginal) => ({
  ...(await importOriginal<object>()),
  VLPlayerKitView(props: ComponentProps<typeof VLPlayerKitView>) {
    useLayoutEffect(() => {
      kit = props;
      return () => {
        kit = null;
      };
    });
    return null;
  },
}));
await import('../../core/i18n/translationService');
const { mountPlayer } = await import('../../../tests/stage/player/mountPlayer');
const { navigateToPlayer, playerPresentation } = await import('../../state/playback/playerPresentation');
const { rootNavigation } = await import('../../ui/ui');

await page.viewport(400, 800);
const answers = vi.spyOn(navigator.mediaSession, 'setActionHandler');
const { playback, frame } = mountPlayer();

let film: PlaybackStream;
const sees = (text: string) => expect.poll(() => frame.textContent).toContain(text);

beforeEach(async ({ task }) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  film = { id: task.id, name: 'A film', type: 'vod', url: `http://tv.example/${task.id}.mkv` };
  playback.playStream(film);
  navigateToPlayer(rootNavigation, { returnTab: 'home' });
  await expect.poll(() => kit?.streamUrl).toBe(film.url);
  kit?.onVLPlayerKitFirstFrame?.();
  log.length = 0;
});

test('the app turns with the phone outside the player, too', async () => {
  const turned: string[] = [];
  vi.spyOn(screen.orientation, 'unlock').mockImplementation(() => void turned.push('free'));
  Object.assign(screen.orientation, { lock: async () => void turned.push('upright') });
  await page.getByRole('button', { name: 'Minimize' }).click();
  await expect.poll(() => rootNavigation.getCurrentRoute()?.name).toBe('Home');
  expect(turned).toEqual(['free']);
  playerPresentation.dispatch({ type: 'stop' });
});

test('a touch that a player of the phone keeps for itself brings the controls, too', async () => {
  const hasControls = () => frame.querySelector('[aria-label=Back]') !== null;
  await expect.poll(hasControls).toBe(true);
  (document.elementFromPoint(200, 150) as HTMLElement).click();
  await expect.poll(hasControls).toBe(false);
  kit?.onTouchStart?.({} as never);
  await expect.poll(hasControls).toBe(true);
});

test('a film that is paused in the small window of the browser is paused in the app, too', async () => {
  const answerTo = (action: MediaSessionAction) =>
    answers.mock.calls.findLast(([request]) => request === action)?.[1];
  answerTo('pause')?.({ action: 'pause' });
  await expect.element(page.getByRole('button', { name: 'Play', exact: true })).toBeVisible();
  expect(kit?.paused).toBe(true);
  answerTo('play')?.({ action: 'play' });
  await expect.element(page.getByRole('button', { name: 'Pause', exact: true })).toBeVisible();
  expect(kit?.paused).toBe(false);
  // From its end, the browser plays it again by itself.
  expect(answerTo('play')).toBeNull();
});

test('a finger finds its place in a recording that does not say how long it is', async () => {
  const catchup = { channelId: 'channel', startMs: 0, endMs: 3_600_000, durationMs: 3_600_000 };
  playback.playStream({ ...film, id: 'recording', url: `${film.url}?recording`, catchup });
  await expect.poll(() => kit?.streamUrl).toContain('recording');
  kit?.onVLPlayerKitFirstFrame?.();
  kit?.onVLPlayerKitProgress?.({ currentTime: 1000, duration: 0 });
  await page.getByTestId('player-seek-bar').click();
  await expect.poll(() => kit?.seekPosition).toBeGreaterThan(1_700_000);
});

test('AirPlay gets a channel in a form that it can play', async () => {
  const forAirPlay = () => [kit?.streamUrl, kit?.airPlayEnabled, kit?.externalPlaybackUrl];
  expect(forAirPlay()).toEqual([film.url, false, undefined]);
  const address = 'http://tv.example/live/name/word/7';
  playback.playStream({ id: 'channel', name: 'A channel', type: 'live', url: `${address}.ts` });
  await expect.poll(forAirPlay).toEqual([`${address}.ts`, true, `${address}.m3u8`]);
});

test('people see where the picture is, on the way to a television and back', async () => {
  await page.getByRole('button', { name: 'AirPlay' }).click();
  await expect.poll(() => log).toEqual([`prepare ${film.url} 0`]);
  device.report('external-active', { absolutePositionMs: 0 });
  await sees('AirPlay active');
  device.report('external-active', { paused: true });
  await sees('arrow_backPause');
  device.report('external-ended', { resumePositionMs: 5000 });
  await sees('Resuming playback…');
  expect(log.splice(0)).toContain('back in the app');
  kit?.onVLPlayerKitFirstFrame?.();
  await expect.poll(() => frame.textContent).not.toContain('Resuming');
});

test('the small window gets the film, and says so in its place', async () => {
  await page.getByRole('button', { name: 'Picture in Picture' }).click();
  await expect.poll(() => log).toEqual([`prepare ${film.url} 0`, expect.stringMatching('start')]);
  device.report('active', { absolutePositionMs: 65_000, originalDurationMs: 90_000 });
  await sees('PiP active');
  await sees('01:05');
  await expect.element(page.getByRole('button', { name: 'AirPlay' })).not.toBeInTheDocument();
  device.report('stopped');
  await sees('Resuming playback…');
});

test('the system hears that people are back from its small window', async () => {
  const prepare = vi.spyOn(device.module, 'prepare');
  await page.getByRole('button', { name: 'Picture in Picture' }).click();
  await expect.poll(() => log).toEqual([`prepare ${film.url} 0`, expect.stringMatching('start')]);
  device.report('active', { absolutePositionMs: 0 });
  const { requestToken } = prepare.mock.lastCall![0] as { requestToken: string };
  device.report('restore-ui-requested', { requestToken, restoreRequestId: 'return' });
  await expect.poll(() => log).toContain('completeRestoreUserInterface return true');
  device.report('stopped');
  await sees('Resuming playback…');
});

test('the phone’s own player takes what its kit cannot play, and ends with the film', async () => {
  kit?.onVLPlayerKitVideoError?.({ error: 'No audio or video data played.' });
  await expect.poll(() => ownPlayer?.streamUrl).toBe(film.url);
  expect(kit).toBeNull();
  await sees('Apple Native is being used for this stream.');
  expect(log).toEqual([]);
  await page.getByRole('button', { name: 'Back' }).click();
  await expect.poll(() => ownPlayer).toBeNull();
  expect(log).toContain('players end');
});

/*
 * Runs the whole hook in a browser against scripted native modules: AirPlay preparation is there,
 * the prepared small window is not. A small component plays the part of the player, keeps pause
 * and progress as real state and exposes what the hook returns. The device and the fake kit write
 * to one log, so the tests can check both what people see and which commands went out, in order.
 */
import { useState } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { androidTv } from '../../../tests/androidTv';
import { ScriptedPreparation } from '../../../tests/stage/ScriptedPreparation';
import { installNativeModules } from '../../native/nativeModules';
import type { VLPlayerKitExternalPlaybackHandoff } from '../../native/playerKit';
import type { ExternalPlaybackInput } from './useExternalPlayback';

/**
 * The scripted device holds this very array, so tests empty it in place and never replace it.
 */
const log: string[] = [];
const device = new ScriptedPreparation(log);
const handoff = { playbackSuppressed: true, inlineAudioMuted: true, inputReleased: true, generation: 1 };
// Has to come before the two imports below, which are dynamic for that reason: static ones would
// be evaluated first and find no modules.
installNativeModules({
  deviceFacts: androidTv(),
  preparedAirPlay: device.module,
  preparedPictureInPicture: null,
  playerKit: {
    // Differs from the 4000 that the page believes, so the 5000 in the log shows that the kit was
    // asked for the position.
    getVLPlayerKitState: async () => ({ positionMs: 5000 }),
    pauseVLPlayerKitForExternalPlayback: async () => handoff as VLPlayerKitExternalPlaybackHandoff,
    resumeVLPlayerKitAfterExternalPlayback: async (record) =>
      log.push(`resume at ${(record as { resumePositionMs: number }).resumePositionMs}`),
  },
});
const { playerPresentation } = await import('../../state/playback/playerPresentation');
const { useExternalPlayback } = await import('./useExternalPlayback');

const currentTimeRef = { current: 4000 };
/**
 * Written during render, so after a flush both hold the values of the latest one.
 */
let external: ReturnType<typeof useExternalPlayback>;
let isPaused: boolean;

function PlayerSession({ platformOS }: Pick<ExternalPlaybackInput, 'platformOS'>) {
  const [paused, setIsPaused] = useState(false);
  // Real state, because the hook writes progress through the setter and must get it back as input
  // at the next render.
  const [playbackProgress, setPlaybackProgress] = useState({ currentTime: 4000, duration: 90_000 });
  isPaused = paused;
  external = useExternalPlayback({
    streamId: 'film',
    sourceUrl: 'http://tv.example/film.mkv',
    presentationMode: 'fullscreen',
    logicalSessionRevision: playerPresentation.getRevision(),
    isRouteFocused: true,
    isRouteTransitionReady: true,
    platformOS,
    isTV: false,
    effectivePlayer: 'vlplayer',
    videoMetadata: null,
    providerUserAgent: '',
    isLive: false,
    isBuffering: false,
    hasFailed: false,
    playbackSurfaceActive: true,
    isPaused: paused,
    pendingSeekTime: undefined,
    subtitleDelayMs: 0,
    tracks: {} as ExternalPlaybackInput['tracks'],
    playbackProgress,
    currentTimeRef,
    playbackDuration: 90_000,
    getPlaybackSessionGeneration: () => 1,
    setIsPaused,
    setPlaybackProgress,
    setPendingSeekTime: () => {},
    setSeekTime: () => {},
    setPlaybackSurfaceActive: () => {},
    showPlayerNotice: () => {},
    t: (key) => key,
  });
  return null;
}

/**
 * Made anew for each test, since React does not render into a root that has been unmounted.
 */
let root: ReturnType<typeof createRoot>;
const show = (platformOS: string) => flushSync(() => root.render(<PlayerSession platformOS={platformOS} />));

beforeEach(() => {
  playerPresentation.dispatch({ type: 'open', params: {} });
  root = createRoot(document.createElement('div'));
});
afterEach(() => {
  root.unmount();
  playerPresentation.dispatch({ type: 'stop' });
});

test('on this device everything plays in the app', () => {
  show('android');
  expect(external).toMatchObject({
    effectivePlaying: true,
    effectivePositionMs: 4000,
    isElsewhere: false,
    supportsAirPlay: false,
  });
  // The module is present, but the strategy on Android is "unavailable", so the toggle reaches no
  // controller.
  external.toggleAirPlayPreparation();
  // False tells the caller that the player in the app has to do it.
  expect([external.seekElsewhere(1), external.togglePauseElsewhere()]).toEqual([false, false]);
  expect(playerPresentation.getSnapshot().externalPlaybackActive).toBe(false);
});

test('with AirPlay the session shows and steers what the television plays', async () => {
  show('ios');
  expect(external.supportsAirPlay).toBe(true);
  log.length = 0;
  external.toggleAirPlayPreparation();
  // The snapshot is taken asynchronously before the preparation starts, hence the wait.
  await vi.waitFor(() => expect(log).toEqual(['prepare http://tv.example/film.mkv 5000']));
  await vi.waitFor(() => expect(external).toMatchObject({ isHeldByAirPlay: true, airPlayPreparing: false }));
  // The flush renders the report at once, so the next line can check it without waiting.
  flushSync(() => device.report('external-active', { absolutePositionMs: 6000, paused: false }));
  expect(external).toMatchObject({ isElsewhere: true, effectivePlaying: true, effectivePositionMs: 6000 });
  // The reference is written in an effect, not during render.
  await vi.waitFor(() => expect(currentTimeRef.current).toBe(6000));
  expect(playerPresentation.getSnapshot().externalPlaybackActive).toBe(true);
  // It was playing there, so the toggle sends a pause.
  expect([external.togglePauseElsewhere(), external.seekElsewhere(7000)]).toEqual([true, true]);
  // Reading with splice also empties the log, and the check after the end sees only newer entries.
  expect(log.splice(0)).toEqual(['prepare http://tv.example/film.mkv 5000', 'pause s1', 'seek s1 7000']);

  // The device ends at 8000: its session is stopped first, then the kit resumes at that position
  // and the page shows it.
  device.report('external-ended', { resumePositionMs: 8000 });
  await vi.waitFor(() => expect(external).toMatchObject({ isElsewhere: false, effectivePositionMs: 8000 }));
  expect([log.splice(0), isPaused]).toEqual([['stop s1', 'resume at 8000'], true]);
  expect(external.restoringInline, 'the picture is not there yet').toBe(true);
  flushSync(() => external.completeRestoreFeedback());
  expect(external.restoringInline).toBe(false);
});

import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { androidTv } from '../../../tests/androidTv';
import { installShellDevice } from '../../../tests/stage/installShellDevice';
import type { LibraryKey } from '../../library/libraryTypes';
import type { PlaybackProgress } from '../media/PlaybackProgress';
import type { VideoMetadata } from '../media/VideoMetadata';
import type { PlayerProgressInput } from './usePlayerProgressController';

let now = 0;
installShellDevice(androidTv(), { clock: { now: () => now } as never });
const { createPublishedValue } = await import('../../core/publishedValue');
const { IPTVCollectionsContext } = await import('../../state/contexts/iptvContexts');
const { usePlayerProgressController } = await import('./usePlayerProgressController');

const MINUTE_MS = 60_000;

interface Showing {
  input: PlayerProgressInput;
  drawings: number;
  controller?: ReturnType<typeof usePlayerProgressController>;
}

function Film({ showing }: { showing: Showing }) {
  showing.drawings += 1;
  showing.controller = usePlayerProgressController(showing.input);
  return null;
}

/** A film of two hours, which the player of a test reports on. */
function startFilm(resumeAt = 0) {
  const progress = createPublishedValue<PlaybackProgress>({ currentTime: resumeAt, duration: 0 });
  const saves: number[] = [];
  const seeks: number[] = [];
  const showing: Showing = {
    drawings: 0,
    input: {
      canSeek: true,
      streamId: 'film',
      placeKey: 'tv:vod:1' as LibraryKey,
      knownDuration: undefined,
      pendingSeekTime: undefined,
      initialResumeSeekRef: { current: resumeAt ? { streamId: 'film', position: resumeAt } : null },
      currentTimeRef: { current: resumeAt },
      lastPlaybackPositionSaveRef: { current: { streamId: '', savedAt: 0 } },
      playerEngineSwitchInProgressRef: { current: false },
      progress,
      setPlaybackProgress: (next) => progress.set(typeof next === 'function' ? next(progress.get()) : next),
      setSeekTime: (position) => seeks.push(position),
      setVideoMetadata: () => {},
    },
  };
  const updatePlaybackPosition = async (_: string, position: number) => void saves.push(position);
  flushSync(() =>
    createRoot(document.createElement('div')).render(
      <IPTVCollectionsContext value={{ updatePlaybackPosition } as never}>
        <Film showing={showing} />
      </IPTVCollectionsContext>,
    ),
  );
  const duration = 120 * MINUTE_MS;
  return {
    showing,
    saves,
    seeks,
    position: () => progress.get().currentTime,
    beginAnother: () => flushSync(() => progress.set({ currentTime: 0, duration: 0 })),
    report: (currentTime: number) =>
      flushSync(() => showing.controller?.handlePlayerProgress({ currentTime, duration })),
    load: () => flushSync(() => showing.controller?.handleVideoLoad({} as VideoMetadata)),
  };
}

test('an hour of a film saves its place every five seconds and draws nothing anew', () => {
  const { showing, saves, position, report } = startFilm();
  for (let second = 1; second <= 3600; second++) {
    now += 1000;
    report(second * 1000);
  }
  expect([saves.length, saves.at(-1), showing.drawings, position()]).toEqual([720, 3_596_000, 1, 3_600_000]);
});

test('a film goes on where it was left, and its place is safe until it is there', () => {
  const place = 30 * MINUTE_MS;
  const { saves, seeks, position, report, load } = startFilm(place);
  report(0);
  load();
  load();
  report(2000);
  expect([seeks, saves, position()]).toEqual([[place], [], place]);
  now += 1000;
  report(place + 500);
  expect([saves, position()]).toEqual([[place + 500], place + 500]);
});

test('a film at its end is at rest, and what begins after it is not', () => {
  const { showing, report, beginAnother } = startFilm();
  const isAtRest = () => showing.controller?.hasReachedEnd;
  report(120 * MINUTE_MS);
  expect(isAtRest()).toBe(true);
  beginAnother();
  expect(isAtRest()).toBe(false);
});

import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { androidTv } from '../../../tests/androidTv';
import { installShellDevice } from '../../../tests/stage/installShellDevice';
import type { LibraryKey } from '../../library/libraryTypes';
import type { PlaybackProgress } from '../media/PlaybackProgress';

let now = 0;
installShellDevice(androidTv(), { clock: { now: () => now } as never });
const { createPublishedValue } = await import('../../core/publishedValue');
const { IPTVCollectionsContext } = await import('../../state/contexts/iptvContexts');
const { usePlayerProgressController } = await import('./usePlayerProgressController');

const MINUTE_MS = 60_000;
const FILM = 'tv:vod:1' as LibraryKey;

function Film({ useFilm }: { useFilm(): void }) {
  useFilm();
  return null;
}

/** A film of two hours, which the player of a test reports on. */
function startFilm(resumeAt?: number) {
  const progress = createPublishedValue<PlaybackProgress>({ currentTime: resumeAt ?? 0, duration: 0 });
  const seen = { saves: [] as number[], seeks: [] as number[], drawings: 0, progress };
  const refs = {
    initialResumeSeekRef: { current: resumeAt ? { streamId: 'film', position: resumeAt } : null },
    currentTimeRef: { current: resumeAt ?? 0 },
    lastPlaybackPositionSaveRef: { current: { streamId: '', savedAt: 0 } },
    playerEngineSwitchInProgressRef: { current: false },
  };
  const collections = { updatePlaybackPosition: async (_: string, at: number) => void seen.saves.push(at) };
  let controller!: ReturnType<typeof usePlayerProgressController>;
  function useFilm(): void {
    seen.drawings += 1;
    controller = usePlayerProgressController({
      ...refs,
      canSeek: true,
      streamId: 'film',
      placeKey: FILM,
      knownDuration: undefined,
      pendingSeekTime: undefined,
      setPlaybackProgress: (next) => progress.set(typeof next === 'function' ? next(progress.get()) : next),
      setSeekTime: (position) => seen.seeks.push(position),
      setVideoMetadata: () => {},
    });
  }
  const root = createRoot(document.createElement('div'));
  flushSync(() =>
    root.render(
      <IPTVCollectionsContext value={collections as never}>
        <Film useFilm={useFilm} />
      </IPTVCollectionsContext>,
    ),
  );
  const report = (currentTime: number) =>
    flushSync(() => controller.handlePlayerProgress({ currentTime, duration: 120 * MINUTE_MS }));
  return { seen, report, load: () => flushSync(() => controller.handleVideoLoad({} as never)) };
}

test('an hour of a film saves its place every five seconds and draws nothing anew', () => {
  const { seen, report } = startFilm();
  for (let second = 1; second <= 3600; second++) {
    now += 1000;
    report(second * 1000);
  }
  expect([seen.saves.length, seen.saves.at(-1), seen.drawings]).toEqual([720, 3596_000, 1]);
  expect(seen.progress.get().currentTime).toBe(3600_000);
});

test('a film goes on where it was left, and its place is safe until it is there', () => {
  const { seen, report, load } = startFilm(30 * MINUTE_MS);
  report(0);
  load();
  load();
  report(2000);
  expect([seen.seeks, seen.saves, seen.progress.get().currentTime]).toEqual([
    [30 * MINUTE_MS],
    [],
    30 * MINUTE_MS,
  ]);
  now += 1000;
  report(30 * MINUTE_MS + 500);
  expect([seen.saves, seen.progress.get().currentTime]).toEqual([
    [30 * MINUTE_MS + 500],
    30 * MINUTE_MS + 500,
  ]);
});

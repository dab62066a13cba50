import { useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { androidTv } from '../../../tests/androidTv';
import { installNativeModules } from '../../native/nativeModules';

installNativeModules({ deviceFacts: androidTv() });
const { usePlaybackSeek } = await import('./usePlaybackSeek');

const MINUTE = 60_000;
let seek: ReturnType<typeof usePlaybackSeek>;
let shown = 0;
const sent: number[] = [];

function Film({ duration }: { duration: number }) {
  const [pendingSeekTime, setPendingSeekTime] = useState<number>();
  const [seekTime, setSeekTime] = useState<number>();
  seek = usePlaybackSeek({
    canSeek: true,
    currentTimeRef: useRef(MINUTE),
    playbackDuration: duration,
    pendingSeekAutoCommitMs: 550,
    pendingSeekTime,
    seekTime,
    setPendingSeekTime,
    setPlaybackProgress(next) {
      const progress = { currentTime: shown, duration };
      shown = (typeof next === 'function' ? next(progress) : next).currentTime;
    },
    setSeekTime(position) {
      if (position !== undefined) sent.push(position);
      setSeekTime(position);
    },
    onActivity() {},
  });
  return null;
}

const root = createRoot(document.createElement('div'));
beforeEach(() => {
  vi.useFakeTimers();
  sent.length = 0;
});
afterEach(() => {
  flushSync(() => root.render(null));
  vi.useRealTimers();
});
const show = (duration: number) => flushSync(() => root.render(<Film duration={duration} />));
const wait = (milliseconds: number) => flushSync(() => vi.advanceTimersByTime(milliseconds));

test('a run of steps is one seek, sent when the keys have rested', () => {
  show(60 * MINUTE);
  flushSync(() => [1, 2, 3].forEach(() => void seek.queueSeekDelta(10_000)));
  expect([shown, sent]).toEqual([90_000, []]);
  wait(549);
  expect(sent).toEqual([]);
  wait(1);
  expect(sent).toEqual([90_000]);
});

test('a place stays within the film, and a dropped one gives back where it is', () => {
  show(2 * MINUTE);
  flushSync(() => seek.queueSeekDelta(-90_000));
  expect(shown).toBe(0);
  flushSync(() => seek.queueSeekDelta(9 * MINUTE));
  expect(shown).toBe(2 * MINUTE);
  flushSync(() => expect(seek.cancelPendingSeek()).toBe(true));
  expect([shown, seek.commitPendingSeek(), sent]).toEqual([MINUTE, false, []]);
});

test('a finger beside the bar chooses its end', () => {
  show(2 * MINUTE);
  flushSync(() => seek.seekToProgressRatio(0.5, false));
  flushSync(() => seek.seekToProgressRatio(1.2, true));
  expect(sent).toEqual([2 * MINUTE]);
});

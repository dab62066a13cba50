import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { androidTv } from '../../../tests/androidTv';
import type { AppStateName } from '../../native/appLifecycle';
import type { Clock } from '../../native/clock';
import { installNativeModules } from '../../native/nativeModules';

const NOON = Date.UTC(2026, 0, 5, 12);
let now = NOON + 59_900;
let pending: { run: () => void; at: number }[] = [];
let changeState = (_state: AppStateName) => {};
const clock = {
  now: () => now,
  setTimer(run: () => void, ms: number) {
    const timer = { run, at: now + ms };
    pending.push(timer);
    return () => {
      pending = pending.filter((other) => other !== timer);
    };
  },
} as Partial<Clock> as Clock;
installNativeModules({
  deviceFacts: androidTv(),
  clock,
  appLifecycle: {
    current: () => 'active',
    subscribe(run) {
      changeState = run;
      return () => {
        changeState = () => {};
      };
    },
  },
});
const { usePlayerWallClock } = await import('./usePlayerWallClock');

const shown: number[] = [];
function Time() {
  shown.push(usePlayerWallClock() - NOON);
  return null;
}

test('the time is drawn with each minute, when people come back, and never late', () => {
  const root = createRoot(document.createElement('div'));
  const draw = () => flushSync(() => root.render(<Time />));
  const passTo = (time: number) => {
    now = NOON + time;
    const due = pending.filter(({ at }) => at <= now);
    pending = pending.filter(({ at }) => at > now);
    flushSync(() => {
      for (const { run } of due) run();
    });
  };
  draw();
  passTo(60_249);
  expect(shown).toEqual([59_900]);
  passTo(60_250);
  // Late, as timers are on a busy machine: the next one is not.
  passTo(121_000);
  now = NOON + 150_000;
  draw();
  flushSync(() => changeState('background'));
  expect(pending, 'nobody looks').toEqual([]);
  flushSync(() => changeState('active'));
  passTo(180_249);
  passTo(180_250);
  expect(shown).toEqual([59_900, 60_250, 121_000, 150_000, 150_000, 180_250]);
  expect(pending.map(({ at }) => at - NOON)).toEqual([240_250]);
  root.unmount();
  expect(pending).toEqual([]);
});

import { nativeModule } from './nativeModules';
import type { Off } from './off';

export interface Clock {
  /** Milliseconds since the epoch. */
  now(): number;
  /** Milliseconds that never go back. */
  monotonicNow(): number;
  setTimer(run: () => void, ms: number): Off;
  setRepeating(run: () => void, ms: number): Off;
  nextFrame(run: () => void): Off;
  whenIdle(run: () => void, limitMs: number): Off;
  /** Lets keys, rendering and network events run first; costs far less than a millisecond. */
  yieldToUi(): Promise<void>;
}

// A timer with a longer delay would fire at once.
const LONGEST_TIMER_MS = 2_147_483_647;

function setTimer(run: () => void, ms: number): Off {
  let handle: ReturnType<typeof setTimeout>;
  const wait = (left: number) => {
    handle =
      left > LONGEST_TIMER_MS
        ? setTimeout(() => wait(left - LONGEST_TIMER_MS), LONGEST_TIMER_MS)
        : setTimeout(run, left);
  };
  wait(ms);
  return () => clearTimeout(handle);
}

function nextFrame(run: () => void): Off {
  if (typeof requestAnimationFrame !== 'function') return setTimer(run, 16);
  const handle = requestAnimationFrame(() => run());
  return () => cancelAnimationFrame(handle);
}

function whenIdle(run: () => void, limitMs: number): Off {
  if (typeof requestIdleCallback !== 'function') return setTimer(run, 0);
  const handle = requestIdleCallback(() => run(), { timeout: limitMs });
  return () => cancelIdleCallback(handle);
}

// A message is a task of its own that costs microseconds; a timer of 0 ms costs over 4 ms once nested, and a
// resolved promise lets nothing else run. Node.js has such a task ready-made, and there an open channel would
// keep the process alive.
function createYield(): () => Promise<void> {
  if (typeof setImmediate === 'function') {
    const immediate = setImmediate;
    return () => new Promise((resolve) => immediate(() => resolve()));
  }
  const waiting: (() => void)[] = [];
  const { port1, port2 } = new MessageChannel();
  port1.onmessage = () => waiting.shift()?.();
  return () =>
    new Promise((resolve) => {
      waiting.push(resolve);
      port2.postMessage(null);
    });
}

const systemClock: Clock = {
  now: () => Date.now(),
  monotonicNow: () => performance.now(),
  setTimer,
  setRepeating(run, ms) {
    const handle = setInterval(run, ms);
    return () => clearInterval(handle);
  },
  nextFrame,
  whenIdle,
  yieldToUi: createYield(),
};

export const clock = nativeModule('clock', () => systemClock);

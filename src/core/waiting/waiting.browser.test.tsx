/*
 * Checks the order of short and long waits with timers and frames held in two queues, which run
 * only when the test empties them. The fake clock has to be installed before the waiting modules
 * load, so those come in through awaited imports, as static ones would be evaluated first.
 */
import type { ReactNode } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import type { Clock } from '../../native/clock';
import { installNativeModules } from '../../native/nativeModules';

const timers = new Set<() => void>();
const frames = new Set<() => void>();
const into = (queue: Set<() => void>) => (run: () => void) => {
  queue.add(run);
  return () => queue.delete(run);
};
const end = (queue: Set<() => void>) => {
  // Works on a copy, so a callback queued by one of these runs waits for the next `end`. Iterating
  // the live set would reach it in the same pass.
  for (const run of [...queue]) {
    queue.delete(run);
    flushSync(run);
  }
};
installNativeModules({
  clock: { setTimer: into(timers), nextFrame: into(frames) } as Partial<Clock> as Clock,
});
const { LongWait } = await import('./LongWait');
const { whenScreenIsComplete } = await import('./shortWaits');

test('the owl gives way to a complete screen, or to what a long wait has to say', () => {
  const page = document.createElement('div');
  const root = createRoot(page);
  const draw = (content: ReactNode) => flushSync(() => root.render(content));
  const seen: (string | null)[] = [];
  const look = () => whenScreenIsComplete(() => seen.push(page.textContent));

  draw(<LongWait key="settings">Reading</LongWait>);
  look();
  end(frames);
  draw(<LongWait key="library">Loading</LongWait>);
  end(frames);
  // Two rounds of frames have run but no timer, so neither wait shows its text and the look is
  // still open.
  expect([seen, page.textContent], 'one short wait follows the other').toEqual([[], '']);
  draw('Home');
  end(frames);
  expect(seen).toEqual(['Home']);

  draw(<LongWait>Loading</LongWait>);
  look();
  end(frames);
  end(timers);
  end(frames);
  expect(seen).toEqual(['Home', 'Loading']);
});

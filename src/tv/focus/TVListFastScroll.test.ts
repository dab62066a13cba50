/*
 * Checks which index a series of remote events leads to. The `jumps` helper feeds the events to a
 * fresh `TVListFastScroll` on fake timers and makes each target the current index for the next
 * event. In the results, null stands for an event that caused no jump.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { FastScrollEvent } from './fastScrollRules';
import { TVListFastScroll, type TVListFastScrollOptions } from './TVListFastScroll';

// Lets the helper set the gap between two events to the millisecond, on which the length of a jump
// depends.
beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

/**
 * The numbers are those that `handle` compares with `eventKeyAction`.
 */
const PHASES = { press: 0, release: 1, repeat: 2 } as const;

/** A list of 100 items, of which `mounted` exist. Each event: [milliseconds since the last, key, phase]. */
function jumps(
  options: Partial<TVListFastScrollOptions> & { from: number; mounted?: number[] },
  ...events: [number, string, keyof typeof PHASES][]
): (number | null)[] {
  // A new instance for each call, so no key history carries over between expectations.
  const fastScroll = new TVListFastScroll();
  let index = options.from;
  return events.map(([wait, eventType, phase]) => {
    vi.advanceTimersByTime(wait);
    // Reset for each event; otherwise an ignored one would repeat the target before it.
    let target: number | null = null;
    const event: FastScrollEvent = { eventType, eventKeyAction: PHASES[phase] };
    fastScroll.handle(event, {
      enabled: true,
      itemCount: 100,
      getCurrentIndex: () => index,
      isAdjacentMounted: (neighbour) => options.mounted?.includes(neighbour) ?? false,
      onTargetIndex(targetIndex) {
        target = targetIndex;
        index = targetIndex;
      },
      ...options,
    });
    return target;
  });
}

test('a press goes to the next item only when the platform cannot, and further when it repeats', () => {
  // Item 6 is mounted, so the platform can move there itself and both presses give null.
  expect(jumps({ from: 5, mounted: [6] }, [0, 'down', 'press'], [90, 'down', 'press'])).toEqual([null, null]);
  // The first press goes from 5 to 6. The second, 150 ms later, counts as a repeat and adds 6,
  // giving 12; after a gap of 300 ms the third adds 1 again.
  const slow = jumps({ from: 5 }, [0, 'down', 'press'], [150, 'down', 'press'], [300, 'down', 'press']);
  expect(slow).toEqual([6, 12, 13]);
  expect(jumps({ from: 50 }, [0, 'up', 'repeat'], [999, 'longUp', 'press'])).toEqual([44, 38]);
});

test('a release is a move only when no press came with it', () => {
  // The press moves 5 to 6. The release 60 ms after it belongs to it and is ignored, but the one
  // 120 ms after it counts as a move of its own, to 7.
  const told = jumps(
    { from: 5 },
    [0, 'down', 'press'],
    [60, 'down', 'release'],
    [60, 'down', 'release'],
    [500, 'longDown', 'release'],
  );
  expect(told).toEqual([6, null, 7, null]);
});

test('page keys stop at the ends of the list', () => {
  // The second key still reports 99, although the list already stands there.
  expect(jumps({ from: 95 }, [0, 'pageDown', 'press'], [500, 'channelDown', 'press'])).toEqual([99, 99]);
  expect(jumps({ from: 2 }, [0, 'pageUp', 'press'])).toEqual([0]);
  // `pageStep` sets the distance here: 12 + 20 = 32, whatever the step.
  expect(jumps({ from: 12, step: 5, pageStep: 20 }, [0, 'pageDown', 'press'])).toEqual([32]);
});

test('a grid leaves all but the page keys to the platform', () => {
  const policy = { from: 12, directionalHandlingPolicy: 'page-events-only' } as const;
  const told = jumps(
    policy,
    [0, 'down', 'press'],
    [900, 'longDown', 'press'],
    [900, 'pageDown', 'release'],
    [900, 'pageDown', 'repeat'],
  );
  // Even a page key counts only on the way down: its release gives null, its repeat goes from 12
  // to 18.
  expect(told).toEqual([null, null, null, 18]);
  expect(jumps({ from: 1, directionalHandlingPolicy: 'disabled' }, [0, 'pageDown', 'press'])).toEqual([null]);
});

test('the caller may refuse, and a list without focus does not jump', () => {
  // The target would be 4, which the callback turns down.
  expect(
    jumps({ from: 5, shouldHandleMove: ({ targetIndex }) => targetIndex > 9 }, [0, 'up', 'press']),
  ).toEqual([null]);
  expect(jumps({ from: -1 }, [0, 'pageDown', 'press'])).toEqual([null]);
});

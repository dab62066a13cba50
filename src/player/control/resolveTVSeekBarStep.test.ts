import { expect, test } from 'vitest';
import { NO_TV_SEEK, resolveTVSeekBarStep } from './resolveTVSeekBarStep';

test('a press is a small step, and a held key takes large ones at its own pace', () => {
  const events: [at: number, keyAction: 0 | 2, direction?: 'left'][] = [
    [1000, 0],
    [1100, 2],
    [1200, 2],
    [1300, 2],
    [1400, 2],
    [1410, 2, 'left'],
  ];
  let previous = NO_TV_SEEK;
  const steps = events.map(([now, eventKeyAction, left]) => {
    const direction = left ?? 'right';
    const step = resolveTVSeekBarStep({ direction, event: { eventKeyAction }, now, previous });
    previous = step?.nextMemory ?? previous;
    return step && step.deltaMs / 1000;
  });
  expect(steps).toEqual([10, null, 30, null, 30, -30]);
});

import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Rivals } from './Rivals';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

test('of two televisions that end each other, the one where people have chosen something last plays on', () => {
  const sets = [new Rivals(), new Rivals()] as const;
  const channels = [new URL('http://tv.test/1.ts'), new URL('http://tv.test/2.ts')];
  /** Of those that come back whenever they are cut off; `first` has played for some time. */
  function winnerOf(first: 0 | 1, mostTurns = 100): number | null {
    sets[first].noteCut(channels[first]!, 'live', 600_000);
    for (let [cut, turns] = [first as number, 0]; turns < mostTurns; turns++) {
      vi.advanceTimersByTime(1500);
      if (sets[cut]!.haveWon(channels[cut]!)) return 1 - cut;
      cut = 1 - cut;
      sets[cut]!.noteCut(channels[cut]!, 'live', 1500);
    }
    return null;
  }
  expect(winnerOf(0)).toBe(1);
  vi.advanceTimersByTime(1000);
  // They try again.
  expect(sets[0].haveWon(channels[0]!)).toBe(false);
  expect(winnerOf(1)).toBe(0);
  // Before that is over, they choose something else there.
  expect(winnerOf(0, 3)).toBeNull();
  channels[0] = new URL('http://tv.test/3.ts');
  expect(winnerOf(1)).toBe(0);
});

test('a channel that its server cuts again and again after some seconds is left to nobody', () => {
  const rivals = new Rivals();
  const channel = new URL('http://tv.test/1.ts');
  for (let cut = 0; cut < 100; cut++) {
    rivals.noteCut(channel, 'live', 4000);
    vi.advanceTimersByTime(1200);
    expect(rivals.haveWon(channel)).toBe(false);
  }
});

import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createLiveZapSourceCoordinator } from './createLiveZapSourceCoordinator';
import { type LiveZapIntent, resolveLiveZapTargetChannel } from './resolveLiveZapTargetChannel';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const channels = ['A', 'B', 'C'].map((id) => ({ id }));
const channelIndexMap = new Map(channels.map(({ id }, index) => [id, index]));

test.each<[LiveZapIntent, string | undefined, string | undefined, string | undefined]>([
  ['zapUp', 'A', undefined, 'B'],
  ['zapUp', 'C', undefined, 'A'],
  ['zapDown', 'A', undefined, 'C'],
  ['previousChannel', 'A', 'C', 'C'],
  ['previousChannel', 'A', undefined, undefined],
  ['previousChannel', 'A', 'A', undefined],
  ['previousChannel', 'A', 'elsewhere', undefined],
  ['zapUp', 'elsewhere', undefined, undefined],
  ['zapUp', undefined, undefined, undefined],
])('%s from %s with %s before leads to %s', (intent, channelId, previousLiveChannelId, target) => {
  const place = { channels, channelIndexMap, channelId, previousLiveChannelId };
  expect(resolveLiveZapTargetChannel(intent, place)?.id).toBe(target);
});

/** What is opened, and when, while people press the keys. */
function startZapping(onSourceReplacement = () => true) {
  const opened: string[] = [];
  const shown: string[] = [];
  const begin = Date.now();
  const source = createLiveZapSourceCoordinator<{ id: string }>({
    onLogicalTarget: ({ id }) => shown.push(id),
    onSourceReplacement({ id }) {
      opened.push(`${id} at ${Date.now() - begin}`);
      return onSourceReplacement();
    },
  });
  return { source, opened, shown };
}

test('of quick presses the first and the last are opened, one after the other', () => {
  const { source, opened, shown } = startZapping();
  source.request({ id: 'B' });
  vi.advanceTimersByTime(50);
  source.request({ id: 'C' });
  vi.advanceTimersByTime(50);
  source.request({ id: 'D' });
  expect([shown, opened]).toEqual([['B', 'C', 'D'], ['B at 0']]);
  expect(source.confirm('D')).toBe(false);
  expect(source.confirm('B')).toBe(true);
  vi.advanceTimersByTime(1000);
  expect(opened).toEqual(['B at 0', 'D at 200']);
});

test('a channel that people came back to is not opened twice, and a refused one is dropped', () => {
  const { source, opened } = startZapping();
  for (const id of ['B', 'C', 'B']) source.request({ id });
  source.confirm('B');
  vi.advanceTimersByTime(1000);
  expect(opened).toEqual(['B at 0']);

  const refused = startZapping(() => false);
  refused.source.request({ id: 'B' });
  refused.source.request({ id: 'C' });
  vi.advanceTimersByTime(1000);
  expect(refused.opened).toEqual(['B at 0', 'C at 0']);
});

test('what waits is dropped by a reset, and the pace stays', () => {
  const { source, opened } = startZapping();
  source.request({ id: 'B' });
  source.request({ id: 'C' });
  source.reset();
  source.request({ id: 'D' });
  vi.advanceTimersByTime(1000);
  expect(opened).toEqual(['B at 0', 'D at 200']);
});

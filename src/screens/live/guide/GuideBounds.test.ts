import { expect, test } from 'vitest';
import type { LibraryChannel } from '../../../library/libraryTypes';
import { GuideBounds } from './GuideBounds';

test('a page that arrives is asked for its time alone, and all again after a refresh', async () => {
  const channels = ['a', 'b', 'c', 'd'].map((id) => ({ id }) as LibraryChannel);
  const times: Record<string, [number, number]> = { a: [10, 20], c: [5, 15] };
  const asked: string[] = [];
  const getBounds = async (page: readonly LibraryChannel[]) => {
    const ids = page.map(({ id }) => id).join('');
    asked.push(ids);
    if (ids === 'd') throw new Error('closed');
    const [minStart, maxEnd] = times[ids[0] as string] as [number, number];
    return { minStart, maxEnd };
  };
  const bounds = new GuideBounds();
  await bounds.read(channels.slice(0, 2), 1, getBounds);
  await bounds.read(channels.slice(0, 3), 1, getBounds);
  await bounds.read(channels, 1, getBounds);
  await bounds.read(channels, 1, getBounds);
  expect(bounds.known.get()).toEqual({ revision: 1, bounds: { minStart: 5, maxEnd: 20 } });
  await bounds.read(channels, 2, getBounds);
  expect(bounds.known.get()).toEqual({ revision: 2, bounds: { minStart: 10, maxEnd: 20 } });
  expect(asked).toEqual(['ab', 'c', 'd', 'abcd']);
});

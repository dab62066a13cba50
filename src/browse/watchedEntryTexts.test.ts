import { expect, test } from 'vitest';
import type { ShownWatchedItem } from '../library/collectionTypes';
import { titleOfEntry } from './watchedEntryTexts';

test.each([
  ['Tide', 'Episode 5', 'Tide: Episode 5'],
  ['Tide', 'Tide - S01E05 - Ebb', 'Tide - S01E05 - Ebb'],
  ['Ferry', undefined, 'Ferry'],
])('what was watched of %s (%s) is known by its title: %s', (name, episodeName, title) => {
  expect(titleOfEntry({ id: 'x', type: 'series', name, episodeName } as ShownWatchedItem)).toBe(title);
});

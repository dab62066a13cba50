import { expect, test } from 'vitest';
import { getTvFocusMemory } from '../../tv/focus/TvFocusMemory';
import { HomeFocus } from './HomeFocus';
import type { HomeTile } from './homeTiles';

test('a rail opens at the tile that people come back to, else at the one they were on', () => {
  const movie = (id: string): HomeTile => ({ kind: 'movie', key: id, item: { id, name: id, streamUrl: '' } });
  const tiles = ['a', 'b', 'c', 'd'].map(movie);
  getTvFocusMemory().lastFocusedElementByScreen.set('home', 'd');
  const shownFor = (returnKey?: string) => new HomeFocus(new Map(), () => returnKey).indexToShow(tiles);
  expect([shownFor('b'), shownFor('of another rail'), shownFor()]).toEqual([1, 3, 3]);
  getTvFocusMemory().lastFocusedElementByScreen.clear();
  expect(shownFor()).toBe(0);
});

/*
 * Checks how ratings on different scales come to ten, which title is picked on which day, and how
 * long it takes until the next pick.
 */
import { expect, test } from 'vitest';
import type { LibraryMovie, LibrarySeries } from '../../library/libraryTypes';
import {
  getLibraryItemRating,
  getNextFeaturedRecommendationRefreshDelayMs,
  pickFeaturedRecommendation,
} from './featuredRecommendation';

// An unreadable `voteAverage` gives way to `rating`, whose 85 is read as a percentage. The 150 is
// readable but too high, so `rating` is not asked, and without a rating out of five nothing is
// left.
test.each([
  [{ voteAverage: '7,5', rating: 9 }, 7.5],
  [{ voteAverage: '8/10' }, 8],
  [{ voteAverage: 'n/a', rating: 85 }, 8.5],
  [{ rating5Based: 4.5 }, 9],
  [{ rating5Based: 6 }, 10],
  [{ voteAverage: 150, rating: 8 }, null],
  [{ voteAverage: 0, rating: '', rating5Based: -1 }, null],
])('the rating of %j is %j of ten', (item, rating) => {
  expect(getLibraryItemRating(item)).toBe(rating);
});

const movie = (id: string, more: Partial<LibraryMovie> = {}): LibraryMovie => ({
  id,
  name: id,
  streamUrl: '',
  ...more,
});

test('the best titles take turns, one a day, also around 1970', () => {
  const movies = [
    movie('plain'),
    movie('with cover', { cover: 'x' }),
    movie('good', { rating: 8 }),
    movie('best, but for adults', { rating: 10, isAdult: true }),
  ];
  const series: LibrarySeries[] = [{ id: 'plain', name: 'plain', seasons: [] }];
  // Day 0 is 1 January 1970 in local time. One minute before midnight, the pick must still belong
  // to that day.
  const pickOn = (day: number) => {
    const pick = pickFeaturedRecommendation(movies, series, new Date(1970, 0, 1 + day, 23, 59));
    return pick && `${pick.kind} ${pick.item.name}`;
  };
  // Without the adult title, four candidates remain: good, with cover, the plain movie, the plain
  // series. Day -1 takes the last one, as day 3 does, and day 4 starts again.
  expect([-1, 0, 1, 2, 3, 4].map(pickOn)).toEqual([
    'series plain',
    'movie good',
    'movie with cover',
    'movie plain',
    'series plain',
    'movie good',
  ]);
  expect(pickFeaturedRecommendation([movie('x', { isAdult: true })], [], new Date())).toBeNull();
});

test('the next pick comes a second after midnight', () => {
  const delayFrom = (...time: [number, number, number, number]) =>
    getNextFeaturedRecommendationRefreshDelayMs(new Date(2026, 5, 10, ...time));
  // One millisecond to midnight and the extra second make 1,001.
  expect(delayFrom(23, 59, 59, 999)).toBe(1_001);
  expect(delayFrom(0, 0, 0, 0)).toBe(86_401_000);
});

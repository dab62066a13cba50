/*
 * Chooses the featured title of the day and tells how long the choice holds. Ratings are brought
 * to one scale, the candidates are sorted by them, and the number of the day selects one from the
 * top of the list.
 */
import type { LibraryMovie, LibrarySeries } from '../../library/libraryTypes';
import { clock } from '../../native/clock';

export type FeaturedRecommendation = { rating: number | null } & (
  | { kind: 'movie'; item: LibraryMovie }
  | { kind: 'series'; item: LibrarySeries }
);

type RatedItem = Pick<LibraryMovie, 'voteAverage' | 'rating' | 'rating5Based'>;

/** The best titles take turns, one a day. */
const TITLES_IN_TURN = 12;
const DAY_MS = 86_400_000;

/** "7,5", "8/10" and plain numbers. */
function readRating(value: unknown): number | null {
  // Text without digits ends as NaN and so as null; a zero also counts as no rating.
  const text = typeof value === 'string' ? value.trim().replace(',', '.') : '';
  const number = typeof value === 'number' ? value : Number(/\d+(\.\d+)?/.exec(text)?.[0]);
  return Number.isFinite(number) && number > 0 ? number : null;
}

/** Out of ten, whatever scale the provider uses. */
export function getLibraryItemRating({ voteAverage, rating, rating5Based }: RatedItem): number | null {
  const first = readRating(voteAverage) ?? readRating(rating);
  // Above ten is taken as a percentage, so 85 becomes 8.5. Above 100 falls through to the rating
  // out of five.
  if (first !== null && first <= 100) return first > 10 ? first / 10 : first;
  const outOfFive = readRating(rating5Based);
  return outOfFive === null ? null : Math.min(10, outOfFive * 2);
}

const keyOf = ({ kind, item }: FeaturedRecommendation) => `${kind}:${item.id}`;

/**
 * An unrated title counts as 0. A tie moves on to the next test, and the key at the end separates
 * titles of the same name, so the order does not hang on that of the input.
 */
export function compareFeaturedItems(a: FeaturedRecommendation, b: FeaturedRecommendation): number {
  return (
    (b.rating ?? 0) - (a.rating ?? 0) ||
    Number(Boolean(b.item.cover)) - Number(Boolean(a.item.cover)) ||
    a.item.name.localeCompare(b.item.name) ||
    keyOf(a).localeCompare(keyOf(b))
  );
}

/** The same one all day long. */
export function pickFeaturedRecommendation(
  movies: readonly LibraryMovie[],
  series: readonly LibrarySeries[],
  date = new Date(clock.now()),
): FeaturedRecommendation | null {
  // Adult titles go before the cut, so they take none of the twelve places.
  const candidates = [
    ...movies.map((item) => ({ kind: 'movie' as const, item, rating: getLibraryItemRating(item) })),
    ...series.map((item) => ({ kind: 'series' as const, item, rating: getLibraryItemRating(item) })),
  ]
    .filter(({ item }) => item.isAdult !== true)
    .sort(compareFeaturedItems)
    .slice(0, TITLES_IN_TURN);
  // The local date is read as if it were UTC, which gives a whole number of days that changes at
  // local midnight, whatever daylight saving does. Day 14 with 12 candidates takes index 2. A
  // negative remainder makes `at` count from the end, and without candidates the remainder is NaN,
  // which finds nothing and gives null.
  const day = Math.floor(Date.UTC(date.getFullYear(), date.getMonth(), date.getDate()) / DAY_MS);
  // A device whose clock has lost its battery may stand before 1970.
  return candidates.at(day % candidates.length) ?? null;
}

/** Until just after midnight. */
export function getNextFeaturedRecommendationRefreshDelayMs(now = new Date(clock.now())): number {
  // A copy, since `setHours` changes the date it is called on.
  const next = new Date(now);
  // Hour 24 rolls over to the next day, also at the end of a month.
  next.setHours(24, 0, 1, 0);
  return Math.max(1_000, next.getTime() - now.getTime());
}

/*
 * Gives the titles of a category focus keys that stay distinct when one title is listed
 * repeatedly. A repeat gets a numbered suffix, and baseKeyOf cuts it off again to get at what the
 * copies share.
 */
import type { LibraryItems } from '../../library/catalogue/itemRows';
import type { Scoped } from '../../library/scoping/scopeProviderLibraryItem';
import { getMovieFocusKey, getSeriesFocusKey, type TvFocusKey } from '../../tv/lists/tvFocusKeys';

export type PosterTitle = Scoped<LibraryItems['movie']> | Scoped<LibraryItems['series']>;

/** One tile: a category may list the same series more than once. */
export interface PosterEntry {
  key: TvFocusKey;
  title: PosterTitle;
}

const DUPLICATE = '::duplicate:';

/**
 * The mere presence of seasons marks a series, even if the list is empty.
 */
export const posterKeyOf = (title: PosterTitle): TvFocusKey =>
  'seasons' in title ? getSeriesFocusKey(title) : getMovieFocusKey(title);

/**
 * Drama::7::Tide::duplicate:2 becomes Drama::7::Tide; a key without the suffix comes back whole.
 */
export const baseKeyOf = (key: TvFocusKey): TvFocusKey => key.split(DUPLICATE, 1)[0] as string;

export function listPosterEntries(titles: readonly PosterTitle[]): PosterEntry[] {
  const times = new Map<TvFocusKey, number>();
  return titles.map((title) => {
    const key = posterKeyOf(title);
    // How many copies came earlier: the first keeps the plain key, the second gets 1, the third 2.
    const before = times.get(key) ?? 0;
    times.set(key, before + 1);
    return { key: before > 0 ? `${key}${DUPLICATE}${before}` : key, title };
  });
}

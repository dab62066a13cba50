/*
 * Brings loosely shaped provider replies and library items into one MediaInfoMetadata, then merges
 * the two. The small readers at the top turn an unknown value into clean text or undefined, and
 * undefined means "keep looking" throughout. The provider normalizer runs them over several places
 * and key names, while the library normalizer reads known fields. The merge relies on the same
 * rule: what is undefined on the provider's side leaves the library's value standing.
 */
import { buildLibraryKey, isLibraryKey } from '../../library/keys/libraryKey';
import type { LibraryMovie, LibrarySeries } from '../../library/libraryTypes';
import { isJsonObject, type JsonObject } from '../../providers/jsonObject';
import { normalizeYoutubeTrailerUrl } from '../../providers/series/normalizeYoutubeTrailerUrl';

/** What there is to say of a film or series. */
export interface MediaInfoMetadata {
  description?: string;
  trailerUrl?: string;
  poster?: string;
  backdrop?: string;
  rating?: string;
  year?: string;
  /**
   * Unlike the other fields this is never undefined; an empty list stands for "not known", and the
   * merge tests its length for that reason.
   */
  genres: string[];
  cast?: string;
  director?: string;
  containerExtension?: string;
  category?: string;
}

/**
 * Zero is a fact and becomes '0', whereas NaN, infinities and blank strings count as nothing. Text
 * comes back trimmed.
 */
function metadataText(value: unknown): string | undefined {
  if (typeof value === 'number') return Number.isFinite(value) ? String(value) : undefined;
  return (typeof value === 'string' && value.trim()) || undefined;
}

/**
 * Testing for truth is enough here, as the values are already text: a rating of 0 has become '0',
 * which is truthy.
 */
const firstMetadataString = (...values: unknown[]) => values.map(metadataText).find(Boolean);

const firstText = (value: unknown) =>
  Array.isArray(value) ? firstMetadataString(...value) : metadataText(value);

/**
 * Text gives its first four digits in a row, so '2019-05-01' becomes '2019'. A number is cut, not
 * rounded: 2019.7 gives '2019'. Numbers below 1 count as unknown, which keeps a 0 from being shown
 * as a year.
 */
function yearText(value: unknown): string | undefined {
  if (typeof value !== 'number') return metadataText(value)?.match(/\d{4}/)?.[0];
  return value >= 1 && Number.isFinite(value) ? String(Math.trunc(value)) : undefined;
}

const splitGenres = (text: string) =>
  text
    .split(',')
    .map((part) => part.trim())
    .filter(Boolean);

/**
 * Takes 'Crime, Drama' as well as lists of strings, numbers or objects with a name. Strings inside
 * a list are split at commas, too. Order and duplicates are kept.
 */
function genreList(value: unknown): string[] | undefined {
  const parts = (Array.isArray(value) ? value : [value]).flatMap((part) => {
    if (typeof part === 'string') return splitGenres(part);
    // One number alone is no genre; among others it may be the name of one.
    if (Array.isArray(value)) return metadataText(isJsonObject(part) ? part.name : part) ?? [];
    return [];
  });
  // An empty list would end the search in find, so undefined is returned to let the next key or
  // place have its turn.
  return parts.length > 0 ? parts : undefined;
}

/** The key under which an item is looked up, or as much of one as there is. */
export function buildMediaInfoMetadataId(
  id: string | number,
  providerId?: string,
  kind: 'movie' | 'series' = 'movie',
): string {
  // A blank id gives '', which callers must expect. Without a providerId the bare text is
  // returned, and an id that is already a library key is not wrapped a second time.
  const text = metadataText(id) ?? '';
  return text && providerId && !isLibraryKey(text) ? buildLibraryKey(providerId, kind, text) : text;
}

/** Reads a provider's reply, whichever of the usual shapes it has: the first place that tells something counts. */
export function normalizeMediaInfoProviderMetadata(reply: unknown): MediaInfoMetadata {
  if (!isJsonObject(reply)) return { genres: [] };
  // The order is the precedence: nested details first, the reply's own top level last. Places that
  // are absent or no objects drop out.
  const places: JsonObject[] = [reply.info, reply.movie_data, reply.series_data, reply].filter(isJsonObject);
  // Places form the outer loop, so a less favoured key in info beats a favoured one at the top
  // level: info.desc wins over reply.plot. Keys are ordered by preference within one place.
  function find<T>(keys: readonly string[], read: (value: unknown) => T | undefined): T | undefined {
    for (const place of places) {
      for (const key of keys) {
        const value = read(place[key]);
        if (value !== undefined) return value;
      }
    }
    return undefined;
  }
  return {
    description: find(['plot', 'description', 'overview', 'desc'], metadataText),
    trailerUrl: find(['youtube_trailer', 'trailerUrl'], normalizeYoutubeTrailerUrl),
    poster: find(['cover_big', 'movie_image', 'cover', 'poster', 'poster_path', 'stream_icon'], metadataText),
    backdrop: find(['backdrop_path', 'backdrop_paths', 'backdrop', 'background'], firstText),
    rating: find(['rating', 'vote_average', 'rating_5based'], metadataText),
    year: find(['year', 'releasedate', 'release_date', 'releaseDate'], yearText),
    genres: find(['genre', 'genres'], genreList) ?? [],
    cast: find(['cast', 'actors'], metadataText),
    director: find(['director'], metadataText),
    containerExtension: find(['container_extension', 'containerExtension'], metadataText),
    category: find(['category', 'category_name', 'group'], metadataText),
  };
}

export function normalizeLibraryMediaInfoMetadata(
  item: LibraryMovie | LibrarySeries | null,
): MediaInfoMetadata {
  if (!item) return { genres: [] };
  // The library has one picture, which serves as poster and as backdrop until the provider names a
  // better one for either.
  const picture = metadataText(item.cover);
  return {
    description: metadataText(item.description),
    poster: picture,
    backdrop: picture,
    rating: firstMetadataString(item.rating, item.voteAverage, item.rating5Based),
    category: firstMetadataString(item.group, item.categoryId),
    genres: [],
  };
}

/** The provider's word counts; the library fills the gaps. */
export function mergeMediaInfoMetadata({
  provider,
  library,
}: {
  provider: MediaInfoMetadata;
  library: MediaInfoMetadata;
}): MediaInfoMetadata {
  // Spreading copies undefined values as well, so without this filter each gap on the provider's
  // side would erase what the library knows. An empty list of genres passes the filter, which is
  // why genres are settled separately after the spread.
  const told = Object.entries(provider).filter(([, value]) => value !== undefined);
  return {
    ...library,
    ...Object.fromEntries(told),
    genres: provider.genres.length > 0 ? provider.genres : library.genres,
  };
}

/*
 * Answers requests for pages, searches, categories, counts and single items from the stored
 * catalogue, mostly with the user's customisation applied. A request for a list first picks its
 * profiles from the given provider or the library scope, then gets one reader per profile from the
 * shared ProfilePages, and cuts the page from a single reader or from a merge of several. Lookups
 * by id or guide key go round those readers and put each row through an item customizer
 * themselves. Profiles, scope and customisation are read from the state anew on each call; the
 * positions of earlier pages are what ProfilePages keeps in between.
 */
import { logger } from '../../core/logging/logger';
import type { ProviderProfile } from '../../core/providerProfile';
import * as catalogueReads from '../../library/catalogue/catalogueReads';
import type { LibraryItems } from '../../library/catalogue/itemRows';
import { decodeXmlReferences } from '../../library/epgLookup/decodeXmlReferences';
import { getEpgLookupKeysForChannel } from '../../library/epgLookup/epgLookupKeys';
import { sectionOfKind } from '../../library/keys/librarySection';
import { readLibraryItem } from '../../library/libraryReads';
import type { LibraryChannel, LibraryKind, LibraryScope } from '../../library/libraryTypes';
import { readRecordingId } from '../../library/playback/readRecordingId';
import type { IdentityMoves } from '../../library/playlistChanges/IdentityMoves';
import { type Scoped, scopeProviderLibraryItem } from '../../library/scoping/scopeProviderLibraryItem';
import { EMPTY_PROVIDER_LIBRARY_COUNTS } from '../../library/search/emptyProviderLibraryCounts';
import { type LibrarySearchResult, toLibrarySearchResult } from '../../library/search/librarySearchResult';
import { mergeProviderLibrarySearchResults } from '../../library/search/mergeLibrarySearchResults';
import {
  type ProviderLibraryLookupTarget,
  resolveProviderLibraryLookup,
} from '../../library/search/providerLibraryLookup';
import type { LibraryLoadCounts } from '../../providers/libraryLoadTypes';
import type { StateReads } from '../StateReads';
import { countsOfProfiles } from './countsOfProfiles';
import { createItemCustomizer } from './createItemCustomizer';
import { ItemClassifier } from './ItemClassifier';
import { listNamedCategories, type NamedLibraryCategory } from './listNamedCategories';
import { ProfilePages } from './ProfilePages';
import {
  clampProviderLibraryLimit,
  normalizeProviderLibraryOffset,
  PROVIDER_LIBRARY_ACCESS_MAX_LIMIT,
} from './providerLibraryPage';
import { readMergedPage } from './readMergedPage';

export interface LibraryQueryOptions {
  providerId?: string;
  /**
   * Counts only without `providerId`: a named provider wins, and `true` then changes nothing.
   */
  includeAllProviders?: boolean;
  categoryId?: string;
  search?: string;
  includeAdult?: boolean;
  limit?: number;
  offset?: number;
}

export type LibrarySearchOptions = Omit<LibraryQueryOptions, 'categoryId'> & { search: string };

/**
 * A profile scope with an id comes first; in other cases the current profile decides. The result
 * is undefined when neither gives an id.
 */
export function getActiveProviderId(
  scope: LibraryScope,
  currentProfile: ProviderProfile | null,
): string | undefined {
  return (scope.type === 'profile' && scope.profileId) || currentProfile?.id;
}

/** Answers every question of the screens to the stored libraries, as the user arranged them. */
export class LibraryAccess {
  readonly #state;
  readonly #pages: ProfilePages;
  readonly resolveAdultContent;
  readonly isMarkedAdult;
  readonly isFavoriteHidden;

  constructor(state: StateReads & { getCatalogRevision(): number; getMovesOfPlaying(): IdentityMoves }) {
    this.#state = state;
    // One instance serves all queries, because it remembers where earlier pages ended. With a new
    // one per query, each page of a filtered list would be walked from row 0 again.
    this.#pages = new ProfilePages(state);
    // These functions are copied off the classifier and then called on this object, so they must
    // work without the classifier as their `this`.
    const { resolveAdultContent, isMarkedAdult, isFavoriteHidden } = new ItemClassifier(state);
    this.resolveAdultContent = resolveAdultContent;
    this.isMarkedAdult = isMarkedAdult;
    this.isFavoriteHidden = isFavoriteHidden;
  }

  readonly queryLiveChannels = (options: LibraryQueryOptions = {}) => this.#query('live', options);
  readonly queryMovies = (options: LibraryQueryOptions = {}) => this.#query('movie', options);
  readonly querySeries = (options: LibraryQueryOptions = {}) => this.#query('series', options);

  /** Channels, films and series in turns. */
  readonly querySearch = async (options: LibrarySearchOptions): Promise<LibrarySearchResult[]> => {
    const search = options.search.trim();
    // Blank text ends here with no results, before any library is read.
    if (!search) return [];
    const limit = clampProviderLibraryLimit(options.limit);
    const offset = normalizeProviderLibraryOffset(options.offset);
    const currentProfileId = this.#state.getCurrentProfile()?.id;
    const { providerId, includeAllProviders, includeAdult } = options;
    const find = async (kind: LibraryKind) => {
      // How many items each kind gives to the page is known only after the merge, so each is read
      // from its own start. With a limit of 50 and an offset of 100, up to 150 are read of each
      // kind, and the merge applies the offset. The maximum limit caps each read and so bounds how
      // deep a search can reach.
      const kindLimit = Math.min(limit + offset, PROVIDER_LIBRARY_ACCESS_MAX_LIMIT);
      const items = await this.#query(kind, {
        providerId,
        includeAllProviders,
        includeAdult,
        search,
        limit: kindLimit,
      });
      return items.map((item) => toLibrarySearchResult(kind, item, currentProfileId));
    };
    const [live, movie, series] = await Promise.all([find('live'), find('movie'), find('series')]);
    return mergeProviderLibrarySearchResults({ live, movie, series, offset, limit });
  };

  readonly listCategories = async (
    kind: LibraryKind,
    providerId?: string,
  ): Promise<NamedLibraryCategory[]> => {
    const customizations = this.#state.getLibraryCustomization().profiles;
    // Here the unlocked state decides about adult categories, whereas the item queries take
    // `includeAdult` from their caller.
    const includeAdult = this.#state.isAdultUnlocked();
    const lists = this.#profilesOf({ providerId }).map((profile) =>
      listNamedCategories(profile, kind, customizations[profile.id]?.[sectionOfKind(kind)], includeAdult),
    );
    // The lists stay in the order of the profiles, whichever read ends first.
    return (await Promise.all(lists)).flat();
  };

  readonly getChannelById = (target: ProviderLibraryLookupTarget, providerId?: string) =>
    this.#getById('live', target, providerId);
  readonly getMovieById = (target: ProviderLibraryLookupTarget, providerId?: string) =>
    this.#getById('movie', target, providerId);
  readonly getSeriesById = (target: ProviderLibraryLookupTarget, providerId?: string) =>
    this.#getById('series', target, providerId);

  /** The channel that people see for each of these keys of the guide; the first one where several have it. */
  readonly findChannelsByGuideKey = async (
    keys: readonly string[],
    providerId?: string,
  ): Promise<Map<string, Scoped<LibraryChannel>>> => {
    const found = new Map<string, Scoped<LibraryChannel>>();
    const wanted = new Set(keys);
    // Profiles are read one after another, in their order, so that an earlier profile keeps a key
    // that a later one has too.
    for (const profile of this.#profilesOf({ providerId })) {
      const customization = this.#state.getLibraryCustomization().profiles[profile.id]?.live;
      // With `true`, adult channels are found as well; those that the user has hidden are still
      // dropped.
      const pick = createItemCustomizer('live', customization, true);
      // A guide writes "A&amp;E" where the playlist has "A&E", and a person may have matched the channel by hand.
      const matched = Object.entries(customization?.epgChannelIdByItemId ?? {});
      const matchedIds = matched.filter(([, key]) => wanted.has(key)).map(([itemId]) => itemId);
      // Each key is asked for as written and decoded, and the ids of channels matched by hand go
      // into the same list. The set removes the doubles that arise where decoding changes nothing.
      const ids = new Set([...keys.flatMap((key) => [key, decodeXmlReferences(key)]), ...matchedIds]);
      for (const channel of await catalogueReads.findChannelsByGuideId(profile.id, [...ids])) {
        // This must come before the keys are worked out: it puts the id matched by hand in place
        // of the playlist's, and gives `null` for a hidden channel.
        const shown = pick(channel);
        const scoped = shown && scopeProviderLibraryItem(shown, profile);
        for (const key of scoped ? getEpgLookupKeysForChannel(scoped) : []) {
          // A channel can have keys that nobody asked for, so each is checked against `wanted`;
          // the second check lets the first channel keep the key.
          if (scoped && wanted.has(key) && !found.has(key)) found.set(key, scoped);
        }
      }
    }
    return found;
  };

  readonly getProviderLibraryCounts = async (providerId?: string): Promise<LibraryLoadCounts> => {
    const profiles = this.#profilesOf({ providerId });
    // Each read catches its own failure, so one unreadable library doesn't spoil the sum: its
    // counts from the last load stand in.
    const counts = profiles.map((profile) =>
      catalogueReads.getProviderLibraryCounts(profile.id).catch((error) => {
        logger.warn('[ProviderLibrary] Failed to read provider library counts', error);
        // The map is built from this same profile, so its id is present.
        return countsOfProfiles([profile]).get(profile.id)!;
      }),
    );
    // Starting from the empty counts gives zeros when no profile matches. Each step makes a new
    // object, which leaves the shared constant unchanged.
    return (await Promise.all(counts)).reduce(
      (sum, { channels, movies, series }) => ({
        channels: sum.channels + channels,
        movies: sum.movies + movies,
        series: sum.series + series,
      }),
      EMPTY_PROVIDER_LIBRARY_COUNTS,
    );
  };

  #profilesOf({
    providerId,
    includeAllProviders,
  }: Pick<LibraryQueryOptions, 'providerId' | 'includeAllProviders'>): readonly ProviderProfile[] {
    const profiles = this.#state.getProfiles();
    const scope = this.#state.getLibraryScope();
    // An empty `providerId` counts as none, here and in the next line.
    if (!providerId && (includeAllProviders === true || scope.type === 'all')) return profiles;
    const id = providerId || getActiveProviderId(scope, this.#state.getCurrentProfile());
    // An id that no profile has, or no id at all, gives an empty list and not an error.
    return profiles.filter((profile) => profile.id === id);
  }

  async #query<K extends LibraryKind>(
    kind: K,
    options: LibraryQueryOptions,
  ): Promise<Scoped<LibraryItems[K]>[]> {
    const { categoryId, search, includeAdult } = options;
    // ProfilePages uses this filter as part of the key for its page positions. A missing
    // `includeAdult` therefore becomes `false`, so that both share one key, and limit and offset
    // stay out, so that all pages of a list share their positions.
    const filter = { categoryId, search, includeAdult: includeAdult === true };
    const lists = this.#profilesOf(options).map((profile) => this.#pages.createReader(profile, kind, filter));
    const limit = clampProviderLibraryLimit(options.limit);
    const offset = normalizeProviderLibraryOffset(options.offset);
    // A single library can be read straight at the offset. With several, the offset counts in the
    // merged order, so no single reader could apply it.
    return lists.length === 1 ? lists[0]!(offset, limit) : readMergedPage(lists, offset, limit);
  }

  async #getById<K extends LibraryKind>(
    kind: K,
    target: ProviderLibraryLookupTarget,
    fallbackProviderId?: string,
  ): Promise<Scoped<LibraryItems[K]> | null> {
    const activeProviderId = getActiveProviderId(
      this.#state.getLibraryScope(),
      this.#state.getCurrentProfile(),
    );
    const lookup = resolveProviderLibraryLookup(target, fallbackProviderId || activeProviderId);
    // The search goes through all profiles, not just those in the scope, so an item of another
    // provider can still be opened.
    const profile = lookup && this.#state.getProfiles().find(({ id }) => id === lookup.providerId);
    if (!profile) return null;
    const section = sectionOfKind(kind);
    const customization = this.#state.getLibraryCustomization().profiles[profile.id]?.[section];
    // Who asks for a recording gets its channel.
    const itemId = (kind === 'live' && readRecordingId(lookup.itemId)?.channelId) || lookup.itemId;
    // The moves are asked for the channel's id, so a recording has to be resolved to its channel
    // first. The stored row is then read under the id that this gives.
    const present = this.#state.getMovesOfPlaying().itemId({ providerId: profile.id, section }, itemId);
    const record = await readLibraryItem(catalogueReads, profile.id, section, present);
    // A hidden item comes out as `null`, like one that isn't there, while an adult item is given:
    // no adult filter applies to a lookup by id.
    const item = record && createItemCustomizer(kind, customization, true)(record as LibraryItems[K]);
    return item && scopeProviderLibraryItem(item, profile);
  }
}

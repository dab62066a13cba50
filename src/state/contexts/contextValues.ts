import type { ProviderProfile } from '../../core/providerProfile';
import type { EpgController } from '../../epg/controller/EpgController';
import type { CollectionsController } from '../../library/collections/CollectionsController';
import type { FavoriteItem, RecentlyWatchedItem } from '../../library/collectionTypes';
import type {
  LibraryCustomizationState,
  LibraryCustomizationTarget,
} from '../../library/customization/customizationTypes';
import type { LibraryCustomizationController } from '../../library/customization/LibraryCustomizationController';
import type { LibraryEditor } from '../../library/editor/LibraryEditor';
import type { EpgRecord } from '../../library/epgTypes';
import type {
  LibraryCategory,
  LibraryChannel,
  LibraryKey,
  LibraryKind,
  LibraryMovie,
  LibraryScope,
  LibrarySeries,
} from '../../library/libraryTypes';
import type { PlaybackStream } from '../../library/playback/PlaybackStream';
import type { LibrarySearchResult } from '../../library/search/librarySearchResult';
import type { ProviderLibraryLookupTarget } from '../../library/search/providerLibraryLookup';
import type { LibraryLoadStatus } from '../../providers/libraryLoadStatus';
import type { LibraryLoadCounts } from '../../providers/libraryLoadTypes';
import type { SeriesDetails } from '../../providers/series/seriesDetails';
import type { LibraryRefreshStatus } from '../loadStatus/libraryRefreshStatus';
import type { ProviderSyncFacts, ProviderSyncOperations } from '../providerSync/providerSync';

export interface IPTVPlaybackValue {
  currentStream: PlaybackStream | null;
  /** Rises with every play and stop. */
  playbackSessionGeneration: number;
  /** The same, read at once. */
  getPlaybackSessionGeneration(): number;
  playbackError: string | null;
  isResolving: boolean;
  playStream(stream: PlaybackStream): true;
  retryStream(): void;
  clearPlaybackError(): void;
  stopStream(): void;
}

/** Now and next of every channel in scope. */
export interface IPTVEpgLibraryValue {
  epg: EpgRecord;
}

export interface IPTVLibraryAdultContentValue {
  hasAdultContent: boolean;
}

export interface LibraryQueryOptions {
  providerId?: string;
  includeAllProviders?: boolean;
  categoryId?: string;
  search?: string;
  includeAdult?: boolean;
  limit?: number;
  offset?: number;
}

export type LibrarySearchOptions = Omit<LibraryQueryOptions, 'categoryId'> & { search: string };
export type NamedLibraryCategory = LibraryCategory & { providerName: string };

/** What can be asked whether it is adult. */
export type AdultContentQuestion = Pick<
  PlaybackStream,
  'id' | 'type' | 'providerId' | 'providerItemId' | 'libraryKey' | 'seriesId' | 'categoryId' | 'isAdult'
>;

type Lookup<T> = (target: ProviderLibraryLookupTarget, providerId?: string) => Promise<T | null>;

export interface IPTVLibraryAccessValue {
  /** Rises with every change of the library view. */
  libraryRevision: number;
  /** Rises when categories and pages have to be read again. */
  catalogRevision: number;
  activeProviderId: string | undefined;
  libraryCounts: ReadonlyMap<string, LibraryLoadCounts>;
  getProviderLibraryCounts(providerId?: string): Promise<LibraryLoadCounts>;
  queryLiveChannels(options?: LibraryQueryOptions): Promise<LibraryChannel[]>;
  queryMovies(options?: LibraryQueryOptions): Promise<LibraryMovie[]>;
  querySeries(options?: LibraryQueryOptions): Promise<LibrarySeries[]>;
  querySearch(options: LibrarySearchOptions): Promise<LibrarySearchResult[]>;
  getChannelById: Lookup<LibraryChannel>;
  getMovieById: Lookup<LibraryMovie>;
  getSeriesById: Lookup<LibrarySeries>;
  listCategories(kind: LibraryKind, providerId?: string): Promise<NamedLibraryCategory[]>;
  resolveAdultContent(item: AdultContentQuestion): Promise<boolean>;
}

export interface IPTVCollectionsValue
  extends Pick<
    CollectionsController,
    | 'addFavorite'
    | 'removeFavorite'
    | 'isFavorite'
    | 'addRecentlyWatched'
    | 'updatePlaybackPosition'
    | 'removeRecentlyWatched'
    | 'clearRecentlyWatched'
  > {
  /** In scope and, while adult content is locked, without adult items. */
  favorites: FavoriteItem[];
  recentlyWatched: RecentlyWatchedItem[];
}

export interface IPTVParentalValue {
  /** The hash of the PIN; `null` only when there is none. */
  pin: string | null;
  isAdultUnlocked: boolean;
  lockedChannels: readonly LibraryKey[];
  /** Waits for a PIN to be set. */
  pendingLibraryProtectionTarget: LibraryCustomizationTarget | null;
  /** Tells whether the PIN, or its removal, is stored. */
  setPinCode(pin: string | null): Promise<boolean>;
  unlockAdultContent(pin: string): Promise<boolean>;
  lockAdultContent(): void;
  lockChannel(libraryKey: LibraryKey): Promise<void>;
  unlockChannel(libraryKey: LibraryKey, pin: string): Promise<boolean>;
  isChannelLocked(libraryKey: LibraryKey): boolean;
  queueLibraryProtectionTarget(target: LibraryCustomizationTarget): void;
  applyPendingLibraryProtectionTarget(): Promise<void>;
  clearPendingLibraryProtectionTarget(): void;
}

export interface IPTVCustomizationStateValue {
  libraryCustomization: LibraryCustomizationState;
}

export type IPTVCustomizationActionsValue = Pick<
  LibraryCustomizationController,
  | 'moveLibraryCategory'
  | 'moveLibraryItem'
  | 'hideLibraryTarget'
  | 'unhideLibraryTarget'
  | 'clearHiddenLibraryTargets'
  | 'protectLibraryTarget'
  | 'unprotectLibraryTarget'
  | 'setLibraryEpgChannelMatch'
  | 'clearLibraryEpgChannelMatch'
> &
  Pick<IPTVParentalValue, 'queueLibraryProtectionTarget'>;

export interface ProfileEditResult {
  committed: true;
  /** The profile is stored, but its content could not be brought up to date. */
  refreshFailed: boolean;
}

export interface ProfileLoadResult {
  /** False only when the load ran to its end and every section came. */
  refreshFailed: boolean;
}

export interface IPTVProfilesValue extends ProviderSyncOperations, ProviderSyncFacts {
  profiles: readonly ProviderProfile[];
  currentProfile: ProviderProfile | null;
  libraryScope: LibraryScope;
  setLibraryScope(scope: LibraryScope): void;
  /** More than one profile, and all of them on screen. */
  isAllProvidersScope: boolean;
  addProfile(profile: ProviderProfile): Promise<void>;
  editProfile(profile: ProviderProfile): Promise<ProfileEditResult>;
  removeProfile(profileId: string): Promise<void>;
  unloadProfile(): Promise<void>;
  /** Never fails; what went wrong is in the app state's `error`. */
  loadProfile(profile: ProviderProfile, refresh?: boolean): Promise<ProfileLoadResult>;
  refreshLibraryScope(): Promise<void>;
  clearProviderLibraryData(): Promise<void>;
  clearEpgData(): Promise<void>;
  clearCollectionsData(): Promise<void>;
  clearProviderData(): Promise<void>;
  clearProviderCacheData(): Promise<void>;
}

export interface IPTVAppStateValue {
  /** The stored state is still being read. */
  isInitializing: boolean;
  /** A first load has not given any content yet. */
  isLoading: boolean;
  /** The library on screen is being refreshed. */
  isUpdating: boolean;
  libraryRefreshStatus: LibraryRefreshStatus;
  libraryLoadStatus: LibraryLoadStatus;
  /** For the user. */
  error: string | null;
  hasCheckedOnStartup: boolean;
  setHasCheckedOnStartup(hasChecked: boolean): void;
}

export interface IPTVGuideValue
  extends Pick<
    EpgController,
    'loadEPG' | 'getEpgBoundsForChannels' | 'loadEpgWindowForChannels' | 'hasCatchup' | 'getCatchupUrl'
  > {
  /** The guide of the profiles in scope, as far as it is in memory. */
  epg: EpgRecord;
}

export interface IPTVProviderDataActionsValue {
  getSeriesDetails(
    id: string,
    providerId?: string,
    options?: { forceRefresh?: boolean; onRevalidated?(details: SeriesDetails): void },
  ): Promise<SeriesDetails | null>;
  /** The provider's own reply. */
  getVodInfo(id: string, providerId?: string): Promise<unknown>;
}

export interface IPTVLibraryEditorValue
  extends Pick<LibraryEditor, 'listProviders' | 'readPage' | 'moveBefore' | 'setFavorite'> {
  revision: number;
}

import type { EpgController } from '../../epg/controller/EpgController';
import type { CollectionsController } from '../../library/collections/CollectionsController';
import type { FavoriteItem, ShownWatchedItem } from '../../library/collectionTypes';
import type {
  LibraryCustomizationController,
  PublishedCustomization,
} from '../../library/customization/LibraryCustomizationController';
import type { LibraryEditor } from '../../library/editor/LibraryEditor';
import type { EpgRecord } from '../../library/epgTypes';
import type { ProviderDataClearing } from '../clearing/ProviderDataClearing';
import type { LibraryStatus, LibraryStatusController } from '../loadStatus/LibraryStatusController';
import type { ParentalController, PublishedParental } from '../parental/ParentalController';
import type { PlaybackController, PublishedPlayback } from '../playback/PlaybackController';
import type { PlaylistRenewals } from '../profileLoad/PlaylistRenewals';
import type { ProfileLoader } from '../profileLoad/ProfileLoader';
import type { ProfilesController, PublishedProfiles } from '../profiles/ProfilesController';
import type { ProviderDataActions } from '../providerData/ProviderDataActions';
import type { ProviderSyncFacts, ProviderSyncOperations } from '../providerSync/providerSync';

// What each context offers is a choice of what its controller offers; the controller says what it means.

export type { IPTVLibraryAccessValue } from '../libraryAccess/useIptvLibraryAccess';

export interface IPTVPlaybackValue
  extends PublishedPlayback,
    Pick<
      PlaybackController,
      'getPlaybackSessionGeneration' | 'playStream' | 'retryStream' | 'clearPlaybackError' | 'stopStream'
    > {}

/** Now and next of every channel in scope. */
export interface IPTVEpgLibraryValue {
  epg: EpgRecord;
  /** What is missing may still come. */
  isGuideLoading: boolean;
}

export interface IPTVLibraryAdultContentValue {
  hasAdultContent: boolean;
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
  recentlyWatched: ShownWatchedItem[];
}

export interface IPTVParentalValue
  extends PublishedParental,
    Pick<
      ParentalController,
      | 'setPinCode'
      | 'unlockAdultContent'
      | 'lockAdultContent'
      | 'lockChannel'
      | 'unlockChannel'
      | 'isChannelLocked'
      | 'queueLibraryProtectionTarget'
      | 'applyPendingLibraryProtectionTarget'
      | 'clearPendingLibraryProtectionTarget'
    > {}

export type IPTVCustomizationStateValue = Pick<PublishedCustomization, 'libraryCustomization'>;

export interface IPTVCustomizationActionsValue
  extends Pick<ParentalController, 'queueLibraryProtectionTarget'>,
    Pick<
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
    > {}

export interface IPTVProfilesValue
  extends PublishedProfiles,
    ProviderSyncOperations,
    ProviderSyncFacts,
    Pick<
      ProfilesController,
      'setLibraryScope' | 'addProfile' | 'editProfile' | 'removeProfile' | 'unloadProfile'
    >,
    Pick<ProfileLoader, 'loadProfile'>,
    Pick<PlaylistRenewals, 'renewPlaylist'>,
    Pick<
      ProviderDataClearing,
      | 'clearProviderLibraryData'
      | 'clearEpgData'
      | 'clearCollectionsData'
      | 'clearProviderData'
      | 'clearProviderCacheData'
    > {
  /** More than one profile, and all of them on screen. */
  isAllProvidersScope: boolean;
  refreshLibraryScope(): Promise<void>;
}

export interface IPTVAppStateValue
  extends LibraryStatus,
    Pick<LibraryStatusController, 'setHasCheckedOnStartup'> {
  /** The stored state is still being read. */
  isInitializing: boolean;
}

export interface IPTVGuideValue
  extends Pick<
    EpgController,
    'loadEPG' | 'getEpgBoundsForChannels' | 'loadEpgWindowForChannels' | 'hasCatchup' | 'getCatchupUrl'
  > {
  /** The guide of the profiles in scope, as far as it is in memory: another record where there is more to read. */
  epg: EpgRecord;
  /** The same, but another record only where the guide is a new one. */
  loadedEpg: EpgRecord;
}

export type IPTVProviderDataActionsValue = Pick<ProviderDataActions, 'getSeriesDetails' | 'getVodInfo'>;

export interface IPTVLibraryEditorValue
  extends Pick<LibraryEditor, 'listProviders' | 'readPage' | 'moveBefore' | 'setFavorite'> {
  revision: number;
}

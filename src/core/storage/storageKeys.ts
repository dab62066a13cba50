export const PROFILES_STORAGE_KEY = 'vl.v4.providers';
/** The id alone; an empty text means none. */
export const CURRENT_PROFILE_STORAGE_KEY = 'vl.v4.current-provider';
export const PROVIDER_CONFIG_UPDATED_AT_STORAGE_KEY = 'vl.v4.providers.updated-at';
export const PENDING_PROVIDER_PROFILE_INVALIDATION_STORAGE_KEY = 'vl.v6.providers.pending-invalidation';
export const M3U_IDENTITY_MIGRATION_STATE_STORAGE_KEY = 'vl.v6.m3u.identity-migrations';
/** Profiles whose device identity still has to leave the secure store. */
export const STALKER_CREDENTIAL_CLEANUP_STORAGE_KEY = 'vl.v5.stalker.credentials.pending-cleanup';

export const FAVORITES_STORAGE_KEY = 'vl.v5.collections.favorites';
export const RECENTLY_WATCHED_KEY = 'vl.v5.collections.recent';
export const LIBRARY_CUSTOMIZATION_STORAGE_KEY = 'vl.v4.library.customization';
export const PIN_STORAGE_KEY = 'vl.v4.parental.pin';
export const LOCKED_CHANNELS_KEY = 'vl.v4.parental.locked-live';

export const PROVIDER_USER_AGENT_STORAGE_KEY = 'vl.v4.settings.provider-user-agent';
/** Also the key of a secure item: a list with a login in one of its addresses lies there. */
export const GLOBAL_ADDITIONAL_EPG_URLS_STORAGE_KEY = 'vl.v4.settings.additional-epg-urls';
export const PLAYLIST_UPDATE_INTERVAL_STORAGE_KEY = 'vl.v4.refresh.interval-hours';
/** Which player plays single items; of this device alone, so it outlives the providers' data. */
export const PLAYER_BACKEND_PINS_STORAGE_KEY = 'vl.v4.settings.player-backend-pins';
export const EPG_GUIDE_PREFERENCES_STORAGE_KEY = 'vl.v4.epg.preferences';
export const PLAYBACK_OBSERVATIONS_STORAGE_KEY = 'player_playback_observations_v1';

export const PROVIDER_SYNC_LAST_SYNC_AT_STORAGE_KEY = 'vl.v4.cloud.last-sync';
export const PROVIDER_SYNC_ANCHOR_STORAGE_KEY = 'vl.v4.cloud.provider-sync-anchor';
/** Id of the file in the cloud that this device has made for the backup, or is about to make. */
export const PROVIDER_SYNC_OWN_FILE_STORAGE_KEY = 'vl.v1.cloud.provider-sync-own-file';
export const PROVIDER_SYNC_DEVICE_ID_STORAGE_KEY = 'vl.v4.cloud.provider-sync-device';
export const PROVIDER_SYNC_CONSENT_STORAGE_KEY = 'vl.v4.cloud.provider-sync-consent';
export const PROVIDER_SYNC_PENDING_OPERATION_STORAGE_KEY = 'vl.v6.cloud.provider-sync-pending-operation';
/** When somebody last removed a provider here. */
export const PROVIDER_SYNC_REMOVED_AT_STORAGE_KEY = 'vl.v1.cloud.provider-removed-at';

/** What the launcher of the device shows of the current profile. */
export const TV_TOP_SHELF_KEY = 'IPTV_TVOS_TOP_SHELF';

// Each is followed by a profile id.
export const SEARCH_SNAPSHOT_STORAGE_KEY_PREFIX = 'vl.v4.search.';
export const PLAYLIST_LAST_REFRESH_STORAGE_KEY_PREFIX = 'vl.v4.refresh.last.';
export const EPG_REFRESH_STATUS_STORAGE_KEY_PREFIX = 'epg_refresh_status_';

// Left by earlier versions: removed, never written.
export const LEGACY_COLLECTION_STORAGE_KEYS = ['vl.v4.collections.favorites', 'vl.v4.collections.recent'];
export const PROVIDER_SYNC_MODE_STORAGE_KEY = 'vl.v5.cloud.provider-sync-mode';
export const PROVIDER_SYNC_RESET_RECORD_STORAGE_KEY = 'vl.v5.cloud.provider-sync-reset-record';

/** Each value moves to its present name when it is first read. */
export const LEGACY_PROVIDER_STORAGE_KEY_BY_CURRENT: ReadonlyMap<string, string> = new Map([
  [PROFILES_STORAGE_KEY, 'IPTV_PROFILES'],
  [CURRENT_PROFILE_STORAGE_KEY, 'IPTV_CURRENT_PROFILE'],
]);

// Items of the secure store.
/** Earlier versions kept the tokens under the same name in the plain store. */
export const GOOGLE_TOKEN_STORAGE_KEY = 'vl.v4.cloud.google-tokens';
export const PROVIDER_SYNC_VAULT_SECURE_STORAGE_KEY = 'vl.v4.cloud.provider-sync-vault';
export const PROVIDER_SYNC_PAIRING_SECURE_STORAGE_KEY = 'vl.v1.cloud.google-pairing-session';
/** Stream addresses of recently watched items, by library key: many hold a login. */
export const RECENTLY_WATCHED_SOURCES_SECURE_KEY = 'vl.v1.collections.recent-sources';
// Each is followed by a profile id.
export const STALKER_CREDENTIALS_SECURE_KEY_PREFIX = 'velmora.stalker.credentials.';
export const STALKER_SHOWN_IDENTITIES_SECURE_KEY = 'velmora.stalker.shown-identities';
/** Addresses and logins of a profile: the plain list of profiles never holds them. */
export const PROVIDER_SOURCE_SECRETS_SECURE_KEY_PREFIX = 'velmora.provider.source-secrets.';

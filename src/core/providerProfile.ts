export type ProviderType = 'm3u' | 'xtream' | 'stalker' | 'linkvane';

/** Account facts, as the provider's server reports them. */
export interface ProviderInfo {
  channelsCount?: number;
  moviesCount?: number;
  seriesCount?: number;
  maxConnections?: number | string;
  activeConnections?: number | string;
  /** Seconds since the epoch. */
  expiryDate?: number | string;
  validFrom?: string;
  validUntil?: string;
  isValidNow?: boolean;
}

/** One configured provider. The stored list never holds the device identity of a Stalker profile. */
export interface ProviderProfile {
  id: string;
  name: string;
  type: ProviderType;
  url?: string;
  /** Older lists name the address so. */
  serverUrl?: string;
  username?: string;
  password?: string;
  epgUrl?: string;
  additionalEpgUrls?: string[];
  icon?: string;
  syncPriority?: 'normal' | 'live' | 'vod' | 'series';
  providerInfo?: ProviderInfo;
  /** ISO 8601. */
  updatedAt?: string;
  credentialsRequired?: boolean;
  portalEndpoint?: string;
  macAddress?: string;
  deviceId?: string;
  deviceId2?: string;
  serialNumber?: string;
  credentialSourceSignature?: string;
}

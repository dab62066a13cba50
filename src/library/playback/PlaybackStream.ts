import type { LibraryKey, ProviderPlaybackLocator } from '../libraryTypes';

/** The past programme that a catch-up stream shows. Times are milliseconds since the epoch. */
export interface CatchupPlayback {
  channelId: string;
  programId?: string;
  programTitle?: string;
  startMs: number;
  endMs: number;
  durationMs: number;
  /** The channel's own stream, to return to. */
  liveUrl?: string;
  liveEdgeMs?: number;
}

/** One request to play something. `id` names what is played; the player keeps its session by it. */
export interface PlaybackStream {
  /** Empty when the provider makes the address afresh for each request; there is a locator then. */
  url: string;
  id: string;
  name: string;
  type: 'live' | 'vod' | 'series' | 'movie';
  /** The profile that the item belongs to; the current one when absent. */
  providerId?: string;
  providerName?: string;
  /** The provider's own id. */
  providerItemId?: string;
  libraryKey?: LibraryKey;
  icon?: string;
  isAdult?: boolean;
  categoryId?: string;
  /** Of the file, for movies and episodes. */
  extension?: string;
  direct_source?: string;
  playbackLocator?: ProviderPlaybackLocator;
  /** Milliseconds; only what is above 0 counts. */
  resumePosition?: number;
  resumeDuration?: number;
  seriesId?: string;
  seriesName?: string;
  episodeId?: string;
  episodeName?: string;
  seasonNumber?: number;
  episodeNumber?: number;
  catchup?: CatchupPlayback;
}

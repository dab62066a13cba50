import type { PlayerType } from '../../core/playerBackend/playerBackendTable';

export type PlaybackTrackKind = 'audio' | 'text';

/** What selects a track on the player that reported it. */
export type PlaybackTrackSelector =
  /** Its place in the system player's list. */
  | { mode: 'index'; value: number }
  /** The player kit's own id. */
  | { mode: 'native-id'; value: number | string }
  /** No subtitles. Sound has no "off". */
  | { mode: 'off' };

/** An audio or subtitle track of either player. */
export interface NormalizedPlaybackTrack {
  backend: PlayerType;
  kind: PlaybackTrackKind;
  /** The same whenever the same stream reports the same track on the same player. */
  stableKey: string;
  nativeId: number | string;
  selector: PlaybackTrackSelector;
  /** Never empty. */
  label: string;
  language?: string;
  codec?: string;
  title?: string;
  sourceStreamIndex?: number;
  dispositionDefault: boolean;
  /** The player plays it. */
  selected: boolean;
  /** Position in the reported list. */
  sourceIndex: number;
}

export interface NormalizedPlaybackTrackGroups {
  audioTracks: readonly NormalizedPlaybackTrack[];
  textTracks: readonly NormalizedPlaybackTrack[];
}

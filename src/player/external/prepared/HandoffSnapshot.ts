import type { PlaybackTrack } from '../../tracks/PlaybackTrackGroups';

/** The tracks that people have chosen in the player. */
export interface ChosenTracks {
  selectedAudioTrackStableKey: string | null;
  /** Null: no subtitles. */
  selectedTextTrackStableKey: string | null;
  selectedAudioTrack: PlaybackTrack | null;
  selectedTextTrack: PlaybackTrack | null;
}

/** What the player in the app shows at the moment when another screen takes over. Times are milliseconds. */
export interface HandoffSnapshot extends ChosenTracks {
  streamId: string;
  sourceUrl: string;
  logicalSessionRevision: number;
  positionMs: number;
  durationMs?: number;
  paused: boolean;
  isLive: boolean;
  selectedAudioSourceIndex: number | null;
  selectedTextSourceIndex: number | null;
}

export const describeChosenTracks = (tracks: ChosenTracks) => ({
  ...tracks,
  selectedAudioSourceIndex: tracks.selectedAudioTrack?.sourceStreamIndex ?? null,
  selectedTextSourceIndex: tracks.selectedTextTrack?.sourceStreamIndex ?? null,
});

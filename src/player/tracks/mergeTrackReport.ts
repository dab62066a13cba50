import type { PlayerType } from '../../core/playerBackend/playerBackendTable';
import type { NormalizedPlaybackTrack } from './NormalizedPlaybackTrack';
import { normalizePlaybackTracks } from './normalizePlaybackTracks';
import type { PlaybackTrackGroups } from './PlaybackTrackGroups';

type TrackId = number | string | null;

/** What a player's surface says of its tracks. */
export interface SurfaceTrackReport {
  /** Absent: this list has not changed. */
  audioTracks?: readonly unknown[];
  textTracks?: readonly unknown[];
  selectionSource?: string;
  /** What it plays: null for none, absent when only the tracks themselves tell. */
  selectedAudioTrackId?: TrackId;
  selectedTextTrackId?: TrackId;
}

export type NormalizedTrackGroups = PlaybackTrackGroups<NormalizedPlaybackTrack>;

function withSelection(tracks: readonly NormalizedPlaybackTrack[], id: TrackId | undefined) {
  if (id === undefined) return tracks;
  return tracks.map((track) => ({ ...track, selected: id !== null && `${track.nativeId}` === `${id}` }));
}

export function mergeTrackReport(
  backend: PlayerType,
  known: NormalizedTrackGroups,
  report: SurfaceTrackReport,
): NormalizedTrackGroups {
  const { audioTracks, textTracks, selectedAudioTrackId, selectedTextTrackId, selectionSource } = report;
  return {
    // Sound cannot be off: null says nothing about it.
    audioTracks: audioTracks
      ? withSelection(
          normalizePlaybackTracks(backend, 'audio', audioTracks),
          selectedAudioTrackId ?? undefined,
        )
      : known.audioTracks,
    textTracks: textTracks
      ? withSelection(normalizePlaybackTracks(backend, 'text', textTracks), selectedTextTrackId)
      : known.textTracks,
    selectionSource,
  };
}

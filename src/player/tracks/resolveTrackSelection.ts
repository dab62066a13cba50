import type { NormalizedTrackGroups } from './mergeTrackReport';
import { toNumericTrackId } from './normalizePlaybackTracks';

/** What people chose. */
export interface TrackChoice {
  /** Absent, or a key that the stream lacks: the player's own choice. */
  selectedAudioTrackStableKey?: string | null;
  /** Null, or a key that the stream lacks: no subtitles. */
  selectedTextTrackStableKey?: string | null;
  /** The player's own ids; they count only where the stable key is absent. */
  selectedAudioTrackId?: number | string | null;
  selectedTextTrackId?: number | string | null;
}

/** The tracks by their numbers on the player. */
export interface TrackSelection {
  /** Absent: the player keeps its own choice. */
  audioTrackId?: number;
  /** Null: no subtitles. */
  textTrackId?: number | null;
}

export function resolveTrackSelection(groups: NormalizedTrackGroups, choice: TrackChoice): TrackSelection {
  const { selectedAudioTrackStableKey: audioKey, selectedTextTrackStableKey: textKey } = choice;
  const { selectedAudioTrackId: audioId, selectedTextTrackId: textId } = choice;

  const audioTrack =
    groups.audioTracks.find(({ stableKey }) => stableKey === audioKey) ??
    groups.audioTracks.find(({ selected }) => selected);
  const textTrack = groups.textTracks.find(({ stableKey }) => stableKey === textKey);

  const isAudioById = audioKey === undefined && audioId !== undefined;
  const isTextById = textKey === undefined && textId !== undefined;
  const chosenTextId = isTextById ? textId : (textTrack?.nativeId ?? null);
  return {
    audioTrackId: toNumericTrackId(isAudioById ? audioId : audioTrack?.nativeId),
    textTrackId: chosenTextId === null ? null : toNumericTrackId(chosenTextId),
  };
}

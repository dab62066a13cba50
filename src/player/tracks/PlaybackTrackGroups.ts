import type { NormalizedPlaybackTrack } from './NormalizedPlaybackTrack';

/** A track as the controls show it. */
export interface PlaybackTrack
  extends Pick<
    NormalizedPlaybackTrack,
    | 'stableKey'
    | 'label'
    | 'language'
    | 'codec'
    | 'title'
    | 'sourceStreamIndex'
    | 'dispositionDefault'
    | 'selected'
    | 'kind'
  > {
  /** The stable key. */
  id: string;
}

export interface PlaybackTrackGroups {
  audioTracks: readonly PlaybackTrack[];
  textTracks: readonly PlaybackTrack[];
  /** "native-fullscreen": chosen in the player kit's own controls. */
  selectionSource?: string;
}

export const EMPTY_PLAYBACK_TRACKS: PlaybackTrackGroups = { audioTracks: [], textTracks: [] };

function serializeTrack(track: PlaybackTrack): string {
  const { kind, id, label, language, codec, title, sourceStreamIndex, dispositionDefault, selected } = track;
  return [
    kind,
    id,
    label,
    language,
    codec,
    title,
    sourceStreamIndex,
    Number(dispositionDefault),
    Number(selected),
  ].join(':');
}

/** Groups with equal texts are equal for people. */
export function serializePlaybackTrackGroups(groups: PlaybackTrackGroups): string {
  const [audio, text] = [groups.audioTracks, groups.textTracks].map((tracks) =>
    tracks.map(serializeTrack).join('|'),
  );
  return `${groups.selectionSource ?? ''}:${audio}::${text}`;
}

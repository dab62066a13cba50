/** An audio or subtitle track of either player. */
export interface PlaybackTrack {
  /** The stable key. */
  id: string;
  /** The same whenever the same stream reports the same track on the same player. */
  stableKey: string;
  kind: 'audio' | 'text';
  /** Never empty. */
  label: string;
  language?: string;
  codec?: string;
  title?: string;
  sourceStreamIndex?: number;
  /** The stream marks it as the one to start with. */
  dispositionDefault: boolean;
  /** The player plays it. */
  selected: boolean;
}

export interface PlaybackTrackGroups<Track extends PlaybackTrack = PlaybackTrack> {
  audioTracks: readonly Track[];
  textTracks: readonly Track[];
  /** "native-fullscreen": chosen in the player kit's own controls. */
  selectionSource?: string;
}

export const EMPTY_PLAYBACK_TRACKS: PlaybackTrackGroups<never> = { audioTracks: [], textTracks: [] };

function serializeTrack(track: PlaybackTrack): string {
  const { kind, id, label, language, codec, title, sourceStreamIndex, dispositionDefault, selected } = track;
  const flags = [Number(dispositionDefault), Number(selected)];
  return [kind, id, label, language, codec, title, sourceStreamIndex, ...flags].join(':');
}

const serializeTracks = (tracks: readonly PlaybackTrack[]) => tracks.map(serializeTrack).join('|');

/** Groups with equal texts are equal for people. */
export function serializePlaybackTrackGroups(groups: PlaybackTrackGroups): string {
  const { audioTracks, textTracks, selectionSource = '' } = groups;
  return `${selectionSource}:${serializeTracks(audioTracks)}::${serializeTracks(textTracks)}`;
}

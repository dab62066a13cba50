import type { PlayerType } from '../../core/playerBackend/playerBackendTable';
import type { NormalizedPlaybackTrack } from './NormalizedPlaybackTrack';
import type { PlaybackTrack } from './PlaybackTrackGroups';
import { isIdLikeLabel, languageDisplayName, readText } from './trackLabel';

type RawTrack = Record<string, unknown>;

export function toNumericTrackId(id: unknown): number | undefined {
  const number = typeof id === 'string' && id.trim() !== '' ? Number(id) : id;
  return typeof number === 'number' && Number.isFinite(number) ? number : undefined;
}

/** The kit knows a track by an id of its own, the system player by its place in the list. */
function readNativeId(backend: PlayerType, track: RawTrack, position: number): number | string {
  if (backend === 'native') return toNumericTrackId(track.index ?? track.id) ?? position;
  return (track.id ?? track.trackID ?? track.trackId ?? track.index ?? position) as number | string;
}

const firstText = (values: readonly unknown[]) => values.map(readText).find(Boolean);

/** The track's own name, else its language and codec, else its place in the list. */
function readLabel(
  track: RawTrack,
  kind: PlaybackTrack['kind'],
  position: number,
  nativeId: unknown,
): string {
  const ids = [nativeId, track.id, track.trackID, track.trackId, track.index, position, position + 1];
  const name = [track.displayName, track.localizedName, track.name, track.title, track.label]
    .map(readText)
    .find((candidate) => candidate && !isIdLikeLabel(candidate, ids));
  if (name) return name;

  const language = languageDisplayName(readLanguage(track));
  const codec = readText(track.codec);
  if (language && codec) return `${language} (${codec})`;
  return language ?? codec ?? `${kind === 'audio' ? 'Audio' : 'Subtitle'} ${position + 1}`;
}

const readLanguage = (track: RawTrack) =>
  firstText([track.language, track.lang, track.languageCode, track.extendedLanguageTag]);

/** Whatever a player reports as its tracks, in one form. */
export function normalizePlaybackTracks(
  backend: PlayerType,
  kind: PlaybackTrack['kind'],
  reports: readonly unknown[],
): NormalizedPlaybackTrack[] {
  return reports.map((report, position) => {
    const track = (typeof report === 'object' && report !== null ? report : {}) as RawTrack;
    const nativeId = readNativeId(backend, track, position);
    const language = readLanguage(track);
    const stableKey = [backend, kind, language ?? 'und', nativeId === '' ? position : nativeId].join(':');
    const sourceStreamIndex = track.sourceStreamIndex ?? track.ffIndex;
    return {
      id: stableKey,
      stableKey,
      kind,
      nativeId,
      label: readLabel(track, kind, position, nativeId),
      language,
      codec: readText(track.codec),
      title: readText(track.title),
      sourceStreamIndex: Number.isFinite(sourceStreamIndex) ? (sourceStreamIndex as number) : undefined,
      dispositionDefault: Boolean(track.dispositionDefault ?? track.default),
      selected: Boolean(track.selected),
    };
  });
}

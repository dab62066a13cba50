import type { PlaybackTrack } from './PlaybackTrackGroups';

/** Films carry "ger", "deu" and "de" side by side, and the players do not read the same one. */
function languageOf({ language = 'und' }: PlaybackTrack): string {
  try {
    return new Intl.Locale(language.replaceAll('_', '-')).language;
  } catch {
    return language;
  }
}

/**
 * Names that are the same on both players: they number the tracks of a stream in ways of their own, but in the same
 * order. "de 1" is the second German one.
 */
export function nameTracks(tracks: readonly PlaybackTrack[]): string[] {
  const counts = new Map<string, number>();
  return tracks.map((track) => {
    const language = languageOf(track);
    const count = counts.get(language) ?? 0;
    counts.set(language, count + 1);
    return `${language} ${count}`;
  });
}

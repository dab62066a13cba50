export interface M3USeriesEpisodeMarker {
  seriesName: string;
  seasonNumber: number;
  episodeNumber: number;
  episodeTitle: string;
}

/** The first form that matches anywhere in the name is used. Each gives the season (if any) and the episode. */
const MARKERS = [
  /\bS(\d{1,3})\s*E(\d{1,3})\b/i,
  /\b(\d{1,3})x(\d{1,3})\b/i,
  /\bSeason\s*(\d{1,3})\s*Episode\s*(\d{1,3})\b/i,
  /\bE(\d{1,3})\b/i,
];

/** Dots and underscores stand for blanks; one trailing divider goes. */
export function normalizeTitlePart(text: string): string {
  const words = text.replace(/[._]+/g, ' ').replace(/\s+/g, ' ').trim();
  return words.endsWith('-') || words.endsWith(':') ? words.slice(0, -1).trim() : words;
}

export function normalizeEpisodeTitle(text: string, episodeNumber: number): string {
  return normalizeTitlePart(text.replace(/^[\s._:-]+/, '')) || `Episode ${episodeNumber}`;
}

export function parseSeriesEpisode(name: string): M3USeriesEpisodeMarker | null {
  for (const marker of MARKERS) {
    const match = marker.exec(name);
    if (!match) continue;
    const [whole, first = '', second] = match;
    const episodeNumber = Number(second ?? first);
    return {
      seriesName: normalizeTitlePart(name.slice(0, match.index)) || name.trim(),
      seasonNumber: second === undefined ? 1 : Number(first),
      episodeNumber,
      episodeTitle: normalizeEpisodeTitle(name.slice(match.index + whole.length), episodeNumber),
    };
  }
  return null;
}

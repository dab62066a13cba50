/** What a playlist says of a piece. */
export interface PieceMark {
  seconds: number;
  /** Counts how often the clock of the stream has begun anew, as it does around advertising. */
  clock: number;
  /** Where it lies in its film; pieces of live streams have no place. */
  place?: number;
  /** The film has several clocks. */
  isOneOfMany: boolean;
}

const IS_FILM = /^#EXT-X-(ENDLIST|PLAYLIST-TYPE:VOD)/m;

/** Adds to the address of each piece what the playlist says of it. */
export function markPieces(playlist: string): string {
  const isFilm = IS_FILM.test(playlist);
  const isOneOfMany = isFilm && /^#EXT-X-DISCONTINUITY\s*$/m.test(playlist);
  let clock = 0;
  let place = 0;
  let seconds: number | null = null;
  return playlist
    .split('\n')
    .map((line) => {
      if (line.startsWith('#EXTINF:')) seconds = Number.parseFloat(line.slice('#EXTINF:'.length)) || 0;
      else clock = clockAfter(line, clock);
      if (seconds === null || line.trim() === '' || line.startsWith('#')) return line;
      const marked = [
        `${line}?seconds=${seconds}&clock=${clock}`,
        ...(isFilm ? [`place=${place.toFixed(3)}`] : []),
        ...(isOneOfMany ? ['many=1'] : []),
      ].join('&');
      place += seconds;
      seconds = null;
      return marked;
    })
    .join('\n');
}

/** Null for what is no piece. */
export function readMark(query: URLSearchParams): PieceMark | null {
  const read = (name: string) => Number(query.get(name));
  if (!query.has('seconds')) return null;
  return {
    seconds: read('seconds'),
    clock: read('clock'),
    ...(query.has('place') && { place: read('place') }),
    isOneOfMany: query.has('many'),
  };
}

/** The clock of the pieces behind a line. */
export function clockAfter(line: string, clock: number): number {
  if (line.trimEnd() === '#EXT-X-DISCONTINUITY') return clock + 1;
  const [, first] = /^#EXT-X-DISCONTINUITY-SEQUENCE:(\d+)/.exec(line) ?? [];
  return first ? Number(first) : clock;
}

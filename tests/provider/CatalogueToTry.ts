import { ARCHIVES_TO_TRY, type ArchiveName } from '../media/archivesToTry';
import { CHANNELS_TO_TRY, FILMS_TO_TRY, type StreamName } from '../media/streamsToTry';
import { Catalogue, type CatalogueSize, type Channel, type Movie } from './catalogue';

export const CATEGORY_TO_TRY = 'Streams to try';
const CATEGORY = { id: '99', name: CATEGORY_TO_TRY, isAdult: false };
const ARCHIVES = Object.keys(ARCHIVES_TO_TRY).map(
  (name) => [name, { ending: 'ts', archiveDays: 3 }] as const,
);
const CHANNELS: readonly (readonly [name: string, { ending: string; archiveDays?: number }])[] = [
  ...Object.entries(CHANNELS_TO_TRY),
  ...ARCHIVES,
];
const FILMS = Object.entries(FILMS_TO_TRY);

/** The usual offer, and after it a channel or film for everything that players meet. */
export class CatalogueToTry extends Catalogue {
  readonly #usual: CatalogueSize;

  constructor(size: CatalogueSize, seed?: number) {
    super({ ...size, channels: size.channels + CHANNELS.length, movies: size.movies + FILMS.length }, seed);
    this.#usual = size;
    this.liveCategories.push(CATEGORY);
    this.movieCategories.push(CATEGORY);
  }

  override channel(index: number): Channel {
    const channel = super.channel(index);
    const [name, stream] = CHANNELS[index - this.#usual.channels] ?? [];
    return name && stream
      ? {
          ...channel,
          name,
          category: CATEGORY,
          archiveDays: stream.archiveDays ?? 0,
          extension: stream.ending,
        }
      : channel;
  }

  override movie(index: number): Movie {
    const movie = super.movie(index);
    const [name, stream] = FILMS[index - this.#usual.movies] ?? [];
    return name && stream ? { ...movie, name, category: CATEGORY, extension: stream.ending } : movie;
  }

  /** Its id and what else its address consists of. */
  find(name: StreamName | ArchiveName): { section: 'live' | 'movie'; id: number; extension: string } {
    const channel = CHANNELS.findIndex(([each]) => each === name);
    if (channel >= 0) return { section: 'live', ...this.channel(this.#usual.channels + channel) };
    const film = FILMS.findIndex(([each]) => each === name);
    return { section: 'movie', ...this.movie(this.#usual.movies + film) };
  }
}

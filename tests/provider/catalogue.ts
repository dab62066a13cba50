import { COUNTRIES, GENRES, PEOPLE, PLOTS, PROGRAMMES } from './names';
import { chance, pick } from './random';

export interface CatalogueSize {
  channels: number;
  movies: number;
  series: number;
}

export interface Category {
  id: string;
  name: string;
  isAdult: boolean;
}

export interface Channel {
  id: number;
  number: number;
  name: string;
  category: Category;
  tvgId: string;
  /** 0 without catch-up. */
  archiveDays: number;
  /** Of its address; some channels have none. */
  extension: string;
}

export interface Movie {
  id: number;
  name: string;
  category: Category;
  plot: string;
  rating: string;
  extension: string;
}

export interface Series {
  id: number;
  name: string;
  category: Category;
  plot: string;
  rating: string;
  /** Number of episodes of each season. */
  seasons: number[];
}

/** Who made a film, as its details tell. */
export interface Credits {
  cast: string[];
  director: string;
  /** Its id on the video site; some films have none. */
  trailer: string | null;
}

export interface Programme {
  id: string;
  title: string;
  description: string;
  startMs: number;
  endMs: number;
}

/** What the address of a stream leads to. */
export interface CatalogueEntry {
  kind: 'channel' | 'film';
  title: string;
  extension: string;
  /** A short film in its place, by which the provider tells something. */
  isNotice?: boolean;
}

const ADULT_SHARE = 0.02;
const HALF_HOUR_MS = 1_800_000;

/**
 * A provider's whole offer, worked out item by item from the seed: nothing is kept, so that it can have any
 * size. The same seed gives the same offer on every machine.
 */
export class Catalogue {
  readonly liveCategories: Category[];
  readonly movieCategories: Category[];
  readonly seriesCategories: Category[];

  constructor(
    readonly size: CatalogueSize,
    readonly seed = 7,
  ) {
    this.liveCategories = COUNTRIES.flatMap((country) => [
      { name: `${country.code} | General`, isAdult: false },
      { name: `${country.code} | Sports`, isAdult: false },
    ])
      .concat({ name: 'XXX', isAdult: true })
      .map((category, index) => ({ id: String(index + 1), ...category }));
    // The ids of the sections collide, as they do on many servers.
    const genres = GENRES.map((name, index) => ({ id: String(index + 1), name, isAdult: false }));
    this.movieCategories = [...genres, { id: String(genres.length + 1), name: 'XXX Movies', isAdult: true }];
    this.seriesCategories = genres;
  }

  /** Items are counted from 0. */
  channel(index: number): Channel {
    const country = COUNTRIES[index % COUNTRIES.length]!;
    const isAdult = chance(this.seed, 1, index) < ADULT_SHARE;
    const isSports = chance(this.seed, 2, index) < 0.25;
    const kind = isSports ? country.channelKinds[2]! : pick(country.channelKinds, this.seed, 3, index);
    const word = pick(country.channelWords, this.seed, 4, index);
    const round = Math.floor(index / 48);
    const category = isAdult
      ? this.liveCategories.find((each) => each.isAdult)!
      : this.liveCategories[(index % COUNTRIES.length) * 2 + (isSports ? 1 : 0)]!;
    return {
      id: 1001 + index,
      number: index + 1,
      name: `${country.code}: ${word} ${kind}${round ? ` ${round + 1}` : ''}${index % 3 === 0 ? ' HD' : ''}`,
      category,
      tvgId: `ch${index + 1}.${country.code.toLowerCase()}`,
      archiveDays: index % 4 === 0 ? 3 : 0,
      extension: 'ts',
    };
  }

  movie(index: number): Movie {
    const isAdult = chance(this.seed, 5, index) < ADULT_SHARE;
    return {
      id: 500_001 + index,
      name: `${this.#title(6, index)} (${1961 + Math.floor(chance(this.seed, 7, index) * 65)})`,
      category: isAdult
        ? this.movieCategories.find((each) => each.isAdult)!
        : pick(this.seriesCategories, this.seed, 8, index),
      plot: pick(PLOTS, this.seed, 9, index),
      rating: (4 + chance(this.seed, 10, index) * 5.5).toFixed(1),
      extension: index % 5 === 0 ? 'mkv' : 'mp4',
    };
  }

  credits(movieIndex: number): Credits {
    const first = Math.floor(chance(this.seed, 21, movieIndex) * PEOPLE.length);
    const [director = '', ...cast] = [...PEOPLE.slice(first), ...PEOPLE.slice(0, first)];
    const hasTrailer = chance(this.seed, 22, movieIndex) < 0.5;
    return { cast, director, trailer: hasTrailer ? `film${500_001 + movieIndex}-` : null };
  }

  series(index: number): Series {
    const seasonCount = 1 + Math.floor(chance(this.seed, 11, index) * 4);
    return {
      id: 900_001 + index,
      name: this.#title(12, index),
      category: pick(this.seriesCategories, this.seed, 13, index),
      plot: pick(PLOTS, this.seed, 14, index),
      rating: (4 + chance(this.seed, 15, index) * 5.5).toFixed(1),
      seasons: Array.from(
        { length: seasonCount },
        (_, season) => 4 + Math.floor(chance(this.seed, 16, index, season) * 7),
      ),
    };
  }

  /** By the id of a channel, a movie or an episode. */
  entry(id: number): CatalogueEntry | null {
    const { channels, movies, series } = this.size;
    const [seriesIndex, episode] = [Math.floor(id / 1000) - 900_001, id % 1000];
    if (seriesIndex >= 0 && seriesIndex < series) {
      const place = `S${Math.floor(episode / 100) + 1} E${episode % 100}`;
      return { kind: 'film', title: `${this.series(seriesIndex).name} ${place}`, extension: 'mp4' };
    }
    const isFilm = id > 500_000;
    const index = id - (isFilm ? 500_001 : 1001);
    if (index < 0 || index >= (isFilm ? movies : channels)) return null;
    const { name, extension } = isFilm ? this.movie(index) : this.channel(index);
    return { kind: isFilm ? 'film' : 'channel', title: name, extension };
  }

  /** The programmes of a channel that touch the span; each half hour starts at most one. */
  *programmes(channelId: number, fromMs: number, toMs: number): Generator<Programme> {
    // A slot's length follows from its place in the day, so that any span can be entered in its middle.
    const isStart = (slot: number) => slot % 4 === 0 || chance(this.seed, 17, channelId, slot) < 0.4;
    let slot = Math.floor(fromMs / HALF_HOUR_MS);
    while (!isStart(slot)) slot -= 1;
    while (slot * HALF_HOUR_MS < toMs) {
      let next = slot + 1;
      while (!isStart(next)) next += 1;
      yield {
        id: `${channelId}-${slot}`,
        title: pick(PROGRAMMES, this.seed, 18, channelId, slot),
        description: pick(PLOTS, this.seed, 19, channelId, slot),
        startMs: slot * HALF_HOUR_MS,
        endMs: next * HALF_HOUR_MS,
      };
      slot = next;
    }
  }

  #title(place: number, index: number): string {
    const country = pick(COUNTRIES, this.seed, place, index, 0);
    const title = pick(country.titles, this.seed, place, index, 1);
    const thing = pick(country.things, this.seed, place, index, 2);
    const part = Math.floor(index / 900);
    return `${title}: ${thing}${part ? ` ${part + 1}` : ''}`;
  }
}

import type { Catalogue, Category } from '../catalogue';
import { LargeCatalogue } from '../LargeCatalogue';
import { chance } from '../random';
import { PORTAL_FACTS, type PortalKind, spellNumbers } from './portalKinds';

/** What an operator may have chosen otherwise. */
export interface PortalChoices {
  /** Panels: channels are listed with the address at which they play. */
  listsAddresses: boolean;
  /** The original: a film plays before each channel. */
  hasAdvertising: boolean;
  /** Each gives the household another password, which stands in the addresses that a panel lists. */
  readonly signIns: number;
}

interface Titles {
  total: number;
  item(position: number): object;
}

const NOTHING: Titles = { total: 0, item: () => ({}) };
/** Of so many titles, one is as no other. */
const EVERY = {
  unknownPlot: 6,
  lostPicture: 8,
  twoCategories: 5,
  severalFiles: 4,
  ownAddress: 5,
  filmElsewhere: 3,
};
const FILES = ['1080p', '720p'];

const isOne = (index: number, every: number) => index % every === every - 1;
const dayOf = (index: number) => new Date(Date.UTC(2026, 0, 1) - index * 3_600_000).toISOString();
const yearOf = (filmName: string) => /\d{4}(?=\)$)/.exec(filmName)?.[0] ?? '';
const holds = (texts: readonly string[], search: string) =>
  texts.some((text) => text.toLowerCase().includes(search.toLowerCase()));

/** What a command of a panel names. */
export const writeCommand = (value: object) => Buffer.from(JSON.stringify(value)).toString('base64');
/** The numbers under which the original knows the addresses of its channels, and the files of its films. */
export const numberOfAddress = (channelId: number) => channelId + 40_000;
export const numberOfFile = (id: number, file: number) => id * 10 + file;
/** The command of a channel. */
export const commandOf = (kind: PortalKind, channelId: number) =>
  `ffmpeg http://localhost/ch/${kind === 'original portal' ? numberOfAddress(channelId) : `${channelId}_`}`;
/** Whether the original has a film in several files, and makes links for these alone. */
export const hasFiles = (filmId: number) => isOne(filmId, EVERY.severalFiles);
/** Where another server has a film or an episode, the original lists its address, but makes links for its number alone. */
export const addressElsewhere = (origin: string, id: number) =>
  isOne(id, EVERY.filmElsewhere) ? `${origin}/media/movie/${id}.mp4` : undefined;

/** The categories of a portal, and what they list. */
export class PortalLists {
  readonly #members = new Map<string, readonly number[]>();
  readonly #facts;

  constructor(
    readonly kind: PortalKind,
    readonly catalogue: Catalogue,
    readonly origin: string,
    readonly choices: PortalChoices,
  ) {
    this.#facts = PORTAL_FACTS[kind];
  }

  /** Nothing for a type that the portal does not know. */
  categories(type: string): object[] | undefined {
    const { liveCategories, movieCategories, seriesCategories } = this.catalogue;
    const ofOthers = { id: '77', name: 'Of other accounts', isAdult: false };
    const categories = {
      itv: liveCategories,
      vod: movieCategories,
      series: this.kind === 'old panel' ? [...seriesCategories, ofOthers] : seriesCategories,
    }[type];
    if (!categories || (type === 'series' && this.kind === 'original portal')) return undefined;
    return [
      { id: '*', title: 'All', alias: 'All', censored: 0 },
      ...categories.map((category, index) =>
        spellNumbers(this.kind, {
          id: Number(category.id),
          title: this.#nameOf(category),
          alias: category.name.toLowerCase(),
          number: index + 1,
          censored: category.isAdult ? 1 : 0,
        }),
      ),
    ];
  }

  /** This panel knows what is for adults by the name alone. */
  #nameOf = ({ isAdult, name }: Category) => (isAdult && this.kind === 'old panel' ? 'For Adults' : name);

  /** A page of `get_ordered_list`. */
  page(type: string, query: URLSearchParams): object | undefined {
    const titles = this.#titles(type, query);
    if (!titles) return undefined;
    const asked = Number(query.get('p'));
    const { pageItems } = this.#facts;
    const first = (Math.max(1, asked) - 1) * pageItems;
    const count = Math.max(0, Math.min(pageItems, titles.total - first));
    return {
      ...spellNumbers(this.kind, { total_items: titles.total, max_page_items: pageItems }),
      selected_item: 0,
      // Only whoever asks for no page in particular is told which it is.
      cur_page: asked || type !== 'itv' ? 0 : 1,
      data: Array.from({ length: count }, (_, place) => spellNumbers(this.kind, titles.item(first + place))),
    };
  }

  allChannels(): object {
    const titles = this.#channels('*', 'number', '');
    const data = Array.from({ length: titles.total }, (_, place) => titles.item(place));
    return {
      ...spellNumbers(this.kind, { total_items: titles.total, max_page_items: 14 }),
      selected_item: 0,
      cur_page: 0,
      data: data.map((item) => spellNumbers(this.kind, item)),
    };
  }

  #titles(type: string, query: URLSearchParams): Titles | undefined {
    const category = query.get('genre') ?? query.get('category') ?? '*';
    const search = query.get('search') ?? '';
    const titleId = Number(query.get('movie_id'));
    if (type === 'radio') return NOTHING;
    if (type === 'itv') return this.#channels(category, query.get('sortby') ?? '', search);
    const isOriginal = this.kind === 'original portal';
    if (type === 'series' && !isOriginal)
      return titleId ? this.#seasons(titleId) : this.#films('series', category, search);
    if (type !== 'vod') return undefined;
    return titleId && isOriginal ? this.#partsOf(titleId, query) : this.#films('vod', category, search);
  }

  #remember(key: string, find: () => number[]): readonly number[] {
    const members = this.#members.get(key) ?? find();
    this.#members.set(key, members);
    return members;
  }

  #channels(category: string, order: string, search: string): Titles {
    const { catalogue } = this;
    const members = this.#remember(`itv/${category}/${order}/${search}`, () => {
      const all = Array.from({ length: catalogue.size.channels }, (_, index) => index).filter((index) => {
        const channel = catalogue.channel(index);
        const isListed =
          category === '*'
            ? this.#facts.listsAdultTitles || !channel.category.isAdult
            : channel.category.id === category;
        return isListed && (this.kind !== 'new panel' || holds([channel.name], search));
      });
      if (order !== 'added' || this.kind === 'old panel') return all;
      // These two do not know when a channel came, or tell the newest first.
      const rank = (index: number) => (this.kind === 'new panel' ? -index : chance(5, index));
      return all.sort((a, b) => rank(a) - rank(b));
    });
    return { total: members.length, item: (position) => this.#channel(members[position]!) };
  }

  #channel(index: number): object {
    const { id, number, name, category, tvgId, archiveDays } = this.catalogue.channel(index);
    const { kind, origin } = this;
    const ownAddress = `${origin}/media/live/${id}.ts`;
    const isOriginal = kind === 'original portal';
    const hasOwnAddress = isOriginal ? isOne(index, EVERY.ownAddress) : this.choices.listsAddresses;
    // It chooses among several servers, each time that it makes a link.
    const hasSeveralServers = isOriginal && !hasOwnAddress && index % 2 === 0;
    // What another server sends has its address behind the number.
    const elsewhere = kind === 'old panel' && isOne(index, EVERY.ownAddress) ? ownAddress : '';
    const login = isOriginal ? '' : `?changing_password=${this.choices.signIns}`;
    const cmd = hasOwnAddress ? `ffmpeg ${ownAddress}${login}` : commandOf(kind, id) + elsewhere;
    return {
      id,
      name,
      number: String(number),
      cmd,
      use_http_tmp_link: hasOwnAddress || hasSeveralServers ? 0 : 1,
      use_load_balancing: hasSeveralServers ? 1 : 0,
      tv_genre_id: Number(category.id),
      logo: isOriginal ? `${id}.svg` : `${origin}/logo/${id}.svg`,
      xmltv_id: tvgId,
      censored: category.isAdult ? 1 : '',
      lock: 0,
      archive: archiveDays > 0 ? 1 : 0,
      enable_tv_archive: archiveDays > 0 ? 1 : 0,
      tv_archive_duration: archiveDays * 24,
      fav: 0,
      open: 1,
      cmds: [{ id: String(numberOfAddress(id)), url: cmd }],
    };
  }

  /** The original has its series among the films: they are the numbers below zero. */
  #films(type: 'vod' | 'series', category: string, search: string): Titles {
    const { catalogue, kind } = this;
    const hasSeries = type === 'series' || kind === 'original portal';
    const hasAll = category !== '*' || this.#facts.listsAdultTitles;
    const isListed = (index: number) =>
      (index < 0 ? hasSeries : type === 'vod') &&
      this.#isFound(index, search) &&
      (hasAll || !this.#titleOf(index).category.isAdult);
    const item = (index: number) =>
      index < 0 ? this.#series(-1 - index, category) : this.#film(index, category);
    if (catalogue instanceof LargeCatalogue) {
      const titles = catalogue.listTitles(category).filter(isListed);
      return { total: titles.length, item: (position) => item(titles[position]!) };
    }
    const members = this.#remember(`${type}/${category}/${search}`, () => {
      const { movies, series } = catalogue.size;
      const films = Array.from({ length: movies }, (_, index) => index);
      const others = Array.from({ length: series }, (_, index) => -1 - index);
      return [...films, ...others].filter(
        (index) => isListed(index) && (category === '*' || this.#categoriesOf(index).includes(category)),
      );
    });
    return { total: members.length, item: (position) => item(members[position]!) };
  }

  #titleOf = (index: number) => (index < 0 ? this.catalogue.series(-1 - index) : this.catalogue.movie(index));

  /** The original looks for years and actors as well. */
  #isFound(index: number, search: string): boolean {
    if (!search) return true;
    const { name } = this.#titleOf(index);
    if (index < 0 || this.kind !== 'original portal') return holds([name], search);
    return holds([name, yearOf(name), ...this.catalogue.credits(index).cast], search);
  }

  /** Its own first. */
  #categoriesOf(index: number): string[] {
    if (index < 0) return [this.catalogue.series(-1 - index).category.id];
    const { category } = this.catalogue.movie(index);
    const { seriesCategories } = this.catalogue;
    const hasTwo = this.kind === 'new panel' && isOne(index, EVERY.twoCategories) && !category.isAdult;
    return hasTwo ? [category.id, seriesCategories[index % seriesCategories.length]!.id] : [category.id];
  }

  #film(index: number, askedCategory: string): object {
    const film = this.catalogue.movie(index);
    const isOriginal = this.kind === 'original portal';
    const elsewhere = isOriginal && !hasFiles(film.id) && addressElsewhere(this.origin, film.id);
    const command = isOriginal
      ? `/media/${film.id}.mpg`
      : writeCommand({ type: 'movie', stream_id: film.id });
    return {
      ...this.#describe(film, index, askedCategory),
      cmd: elsewhere || command,
      rtsp_url: elsewhere || '',
      year: `${yearOf(film.name)}-03-21`,
      is_series: 0,
      has_files: isOriginal && hasFiles(film.id) ? FILES.length : 0,
    };
  }

  #series(index: number, askedCategory: string): object {
    const series = this.catalogue.series(index);
    return {
      ...this.#describe(series, index, askedCategory),
      cmd: '',
      year: 'N/A',
      is_series: 1,
      has_files: 0,
    };
  }

  #describe(
    title: { id: number; name: string; plot: string; rating: string; category: Category },
    index: number,
    askedCategory: string,
  ): object {
    const picture = `/poster/${title.id}.svg`;
    const isOriginal = this.kind === 'original portal';
    const isLost = isOne(index, EVERY.lostPicture);
    const knowsCategory = askedCategory !== '*' && this.kind === 'new panel';
    return {
      id: title.id,
      name: title.name,
      category_id: Number(knowsCategory ? askedCategory : title.category.id),
      screenshot_uri: isOriginal ? !isLost && picture : isLost ? '' : this.origin + picture,
      description: isOne(index, EVERY.unknownPlot) ? 'N/A' : title.plot,
      rating_kinopoisk: isOne(index, EVERY.unknownPlot) ? 'N/A' : title.rating,
      added: dayOf(index).slice(0, 19).replace('T', ' '),
      time: 90,
      censored: title.category.isAdult ? 1 : 0,
      lock: 0,
      series: [],
    };
  }

  /** Those of a panel, the newest first. */
  #seasons(seriesId: number): Titles {
    const series = this.#findSeries(seriesId);
    if (!series) return NOTHING;
    const { seasons, category } = series;
    return {
      total: seasons.length,
      item: (position) => {
        const number = seasons.length - position;
        return {
          id: this.kind === 'new panel' ? seriesId : `${seriesId}:${number}`,
          name: `Season ${number}`,
          cmd: writeCommand({ type: 'series', series_id: seriesId, season_num: number }),
          series: Array.from({ length: seasons[number - 1]! }, (_, episode) => episode + 1),
          category_id: Number(category.id),
          has_files: 0,
          is_series: 1,
        };
      },
    };
  }

  #findSeries(id: number) {
    const index = id - 900_001;
    return index >= 0 && index < this.catalogue.size.series ? this.catalogue.series(index) : undefined;
  }

  /** The original's titles consist of seasons, episodes and files. */
  #partsOf(titleId: number, query: URLSearchParams): Titles {
    const [season, episode] = ['season_id', 'episode_id'].map((name) => Number(query.get(name)));
    const filesOf = (id: number): Titles => ({
      total: FILES.length,
      item: (file) => ({
        id: numberOfFile(id, file),
        name: FILES[file],
        is_file: true,
        cmd: addressElsewhere(this.origin, id) ?? `/media/file_${numberOfFile(id, file)}.mpg`,
        quality: FILES[file],
        languages: 'English',
      }),
    });
    const series = this.#findSeries(titleId);
    if (!series) return this.catalogue.entry(titleId) ? filesOf(titleId) : NOTHING;
    const episodeCount = series.seasons[(season ?? 0) - titleId * 100 - 1];
    if (episode) return filesOf(episode);
    return episodeCount
      ? {
          total: episodeCount,
          item: (position) => ({
            id: titleId * 1000 + ((season ?? 0) - titleId * 100 - 1) * 100 + position + 1,
            name: `${position + 1}. Part ${position + 1}`,
            series_number: position + 1,
            season_id: season,
            is_episode: true,
            cmd: '',
          }),
        }
      : {
          total: series.seasons.length,
          item: (position) => ({
            id: titleId * 100 + position + 1,
            name: `Season ${position + 1}`,
            season_number: position + 1,
            is_season: true,
            cmd: '',
          }),
        };
  }
}

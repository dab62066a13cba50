import type { IncomingMessage } from 'node:http';
import type { Catalogue } from './catalogue';
import { LargeCatalogue } from './LargeCatalogue';

const PAGE_ITEMS = 14;
const GUIDE_CHANNELS = 100;
/** Without JSON around it, as portals say it. */
export const REFUSAL = 'Authorization failed.';

interface Page<T> {
  total: number;
  item(index: number): T;
}

/**
 * A set-top-box portal. A device gets a token by its MAC address and must show it with every further request. The next
 * token ends the one before; `forgetTokens` makes it expire.
 */
export class StalkerPortal {
  #token: string | undefined;
  /** Another device with the same MAC address is refused. Without it, every device is known. */
  knownDeviceId: string | undefined;
  readonly #byCategory = new Map<string, number[]>();
  #issued = 0;
  readonly #catalogue;
  readonly #macAddress;
  readonly #origin;

  constructor(catalogue: Catalogue, macAddress: string, origin: string) {
    this.#catalogue = catalogue;
    this.#macAddress = macAddress;
    this.#origin = origin;
  }

  forgetTokens(): void {
    this.#token = undefined;
  }

  reply(request: IncomingMessage, query: URLSearchParams, nowMs: number): unknown {
    const mac = /mac=([^;]+)/.exec(request.headers.cookie ?? '')?.[1];
    if (decodeURIComponent(mac ?? '') !== this.#macAddress) return REFUSAL;
    const action = query.get('action');
    if (action === 'handshake') {
      this.#issued += 1;
      this.#token = `T${this.#issued.toString(16).toUpperCase().padStart(8, '0')}`;
      return { js: { token: this.#token } };
    }
    const isStranger = this.knownDeviceId && query.get('device_id') !== this.knownDeviceId;
    if (action === 'get_profile' && isStranger) return REFUSAL;
    if (!this.#token || request.headers.authorization !== `Bearer ${this.#token}`) return REFUSAL;
    return { js: this.#payload(action, query, nowMs) };
  }

  #payload(action: string | null, query: URLSearchParams, nowMs: number): unknown {
    const catalogue = this.#catalogue;
    const origin = this.#origin;
    switch (action) {
      case 'get_profile':
        return {
          id: '77',
          login: 'living-room',
          epg_bulk: { version: 1, max_channels: GUIDE_CHANNELS, max_window_hours: 48 },
        };
      case 'get_genres':
      case 'get_categories': {
        const type = query.get('type');
        const categories =
          type === 'itv'
            ? catalogue.liveCategories
            : type === 'series'
              ? catalogue.seriesCategories
              : catalogue.movieCategories;
        return [
          { id: '*', title: 'All' },
          ...categories.map(({ id, name, isAdult }) => ({ id, title: name, censored: isAdult ? 1 : 0 })),
        ];
      }
      case 'get_ordered_list':
        return this.#orderedList(query);
      case 'create_link':
        return { cmd: `ffmpeg ${origin}/media/${this.#fileName(query)}?play_token=once` };
      case 'get_epg_info': {
        const from = Number(query.get('start_timestamp')) * 1000 || nowMs;
        const to =
          Number(query.get('stop_timestamp')) * 1000 || nowMs + Number(query.get('period')) * 3_600_000;
        // Asked for no channels in particular, a portal gives the guide of all.
        const ids =
          query.get('channel_ids')?.split(',') ??
          Array.from({ length: catalogue.size.channels }, (_, index) => String(catalogue.channel(index).id));
        return {
          data: Object.fromEntries(
            ids.map((id) => [
              id,
              Array.from(catalogue.programmes(Number(id), from, to), (programme) => ({
                id: programme.id,
                ch_id: id,
                name: programme.title,
                descr: programme.description,
                start_timestamp: programme.startMs / 1000,
                stop_timestamp: programme.endMs / 1000,
              })),
            ]),
          ),
        };
      }
      default:
        return { error: `Unknown action ${action}` };
    }
  }

  #fileName(query: URLSearchParams): string {
    const [, series, season] = /^\/media\/(\d+)\/(\d+)\.mpg$/.exec(query.get('cmd') ?? '') ?? [];
    const id = series
      ? Number(series) * 1000 + (Number(season) - 1) * 100 + Number(query.get('series'))
      : Number(query.get('stream_id'));
    const { extension } = this.#catalogue.entry(id) ?? { extension: 'mp4' };
    return `${id}${extension && `.${extension}`}`;
  }

  #orderedList(query: URLSearchParams): unknown {
    const type = query.get('type');
    const page = Number(query.get('p') ?? 1);
    const seriesId = query.get('movie_id');
    const source =
      type === 'series' && seriesId
        ? this.#seasons(Number(seriesId))
        : this.#items(type, this.#category(query));
    const first = (page - 1) * PAGE_ITEMS;
    const count = Math.max(0, Math.min(PAGE_ITEMS, source.total - first));
    return {
      total_items: source.total,
      max_page_items: PAGE_ITEMS,
      cur_page: page,
      total_pages: Math.ceil(source.total / PAGE_ITEMS),
      data: Array.from({ length: count }, (_, position) => source.item(first + position)),
    };
  }

  #category(query: URLSearchParams): string {
    return query.get('genre') ?? query.get('category') ?? '*';
  }

  #items(type: string | null, categoryId: string): Page<unknown> {
    const catalogue = this.#catalogue;
    const origin = this.#origin;
    if (type === 'itv') {
      return this.#page('itv', categoryId, catalogue.size.channels, (index) => {
        const channel = catalogue.channel(index);
        return {
          id: String(channel.id),
          name: channel.name,
          number: String(channel.number),
          cmd: `ffrt http://localhost/ch/${channel.id}_`,
          tv_genre_id: channel.category.id,
          logo: `${origin}/logo/${channel.id}.svg`,
          xmltv_id: channel.tvgId,
          censored: channel.category.isAdult ? 1 : 0,
        };
      });
    }
    if (type === 'series') {
      return this.#page('series', categoryId, catalogue.size.series, (index) => {
        const series = catalogue.series(index);
        return {
          id: String(series.id),
          name: series.name,
          category_id: series.category.id,
          description: series.plot,
          cover: `${origin}/poster/${series.id}.svg`,
          rating: series.rating,
        };
      });
    }
    const film = (index: number) => {
      const movie = catalogue.movie(index);
      return {
        id: String(movie.id),
        name: movie.name,
        cmd: `/media/${movie.id}.mpg`,
        category_id: movie.category.id,
        description: movie.plot,
        cover: `${origin}/poster/${movie.id}.svg`,
        rating: movie.rating,
        censored: movie.category.isAdult ? 1 : 0,
      };
    };
    if (!(catalogue instanceof LargeCatalogue))
      return this.#page('vod', categoryId, catalogue.size.movies, film);
    const listed = catalogue.listMovies(categoryId);
    return { total: listed.length, item: (position) => film(listed[position]!) };
  }

  #seasons(seriesId: number): Page<unknown> {
    const index = seriesId - 900_001;
    const series = index >= 0 && index < this.#catalogue.size.series ? this.#catalogue.series(index) : null;
    return {
      total: series?.seasons.length ?? 0,
      item: (season) => ({
        id: `${seriesId}:${season + 1}`,
        name: `Season ${season + 1}`,
        cmd: `/media/${seriesId}/${season + 1}.mpg`,
        series: Array.from({ length: series?.seasons[season] ?? 0 }, (_, episode) => episode + 1),
      }),
    };
  }

  #page(
    type: string,
    categoryId: string,
    count: number,
    item: (index: number) => { [name: string]: unknown },
  ): Page<unknown> {
    if (categoryId === '*') return { total: count, item };
    const key = `${type}/${categoryId}`;
    let members = this.#byCategory.get(key);
    if (!members) {
      members = [];
      for (let index = 0; index < count; index += 1) {
        const value = item(index);
        if ((value.tv_genre_id ?? value.category_id) === categoryId) members.push(index);
      }
      this.#byCategory.set(key, members);
    }
    const found = members;
    return { total: found.length, item: (position) => item(found[position]!) };
  }
}

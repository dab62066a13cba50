import type { Catalogue, Category, Series } from './catalogue';
import { SERVER_TIME_ZONE } from './streamAddress';

export interface Account {
  username: string;
  password: string;
  /** Seconds since the epoch. */
  expiresAt: number;
}

const rawCategory = (category: Category) => ({
  category_id: category.id,
  category_name: category.name,
  parent_id: 0,
});

const base64 = (text: string) => Buffer.from(text).toString('base64');

function* streams<T>(
  count: number,
  categoryId: string | null,
  item: (index: number) => T & { category_id: string },
) {
  for (let index = 0; index < count; index += 1) {
    const value = item(index);
    if (!categoryId || value.category_id === categoryId) yield value;
  }
}

function seriesInfo(series: Series, origin: string) {
  return {
    info: {
      name: series.name,
      cover: `${origin}/poster/${series.id}.svg`,
      plot: series.plot,
      rating: series.rating,
      category_id: series.category.id,
    },
    seasons: series.seasons.map((episodes, index) => ({
      // It looks like the id of an episode.
      id: series.id * 10 + index,
      season_number: index + 1,
      name: `Season ${index + 1}`,
      episode_count: episodes,
    })),
    episodes: Object.fromEntries(
      series.seasons.map((episodes, season) => [
        season + 1,
        Array.from({ length: episodes }, (_, episode) => ({
          id: String(series.id * 1000 + season * 100 + episode + 1),
          episode_num: episode + 1,
          title: `${series.name} S${season + 1}E${episode + 1}`,
          season: season + 1,
          container_extension: 'mp4',
        })),
      ]),
    ),
  };
}

/** The replies of the player API; a list is a generator, so that it can have any length. */
export function xtreamReply(
  catalogue: Catalogue,
  account: Account,
  origin: string,
  query: URLSearchParams,
  nowMs: number,
): { value: unknown } | { list: () => Iterable<unknown> } {
  const categoryId = query.get('category_id');
  switch (query.get('action')) {
    case 'get_live_categories':
      return { value: catalogue.liveCategories.map(rawCategory) };
    case 'get_vod_categories':
      return { value: catalogue.movieCategories.map(rawCategory) };
    case 'get_series_categories':
      return { value: catalogue.seriesCategories.map(rawCategory) };
    case 'get_live_streams':
      return {
        list: () =>
          streams(catalogue.size.channels, categoryId, (index) => {
            const channel = catalogue.channel(index);
            return {
              num: channel.number,
              name: channel.name,
              // Any other word becomes the ending of the address.
              stream_type: channel.extension === 'ts' ? 'live' : channel.extension || 'live',
              stream_id: channel.id,
              stream_icon: `${origin}/logo/${channel.id}.svg`,
              epg_channel_id: channel.tvgId,
              category_id: channel.category.id,
              tv_archive: channel.archiveDays ? 1 : 0,
              tv_archive_duration: channel.archiveDays,
            };
          }),
      };
    case 'get_vod_streams':
      return {
        list: () =>
          streams(catalogue.size.movies, categoryId, (index) => {
            const movie = catalogue.movie(index);
            return {
              num: index + 1,
              name: movie.name,
              stream_type: 'movie',
              stream_id: movie.id,
              // As many panels name them.
              stream_icon: `${origin}/poster/The%20Film%20${movie.id}.svg`,
              rating: movie.rating,
              plot: movie.plot,
              category_id: movie.category.id,
              container_extension: movie.extension,
            };
          }),
      };
    case 'get_series':
      return {
        list: () =>
          streams(catalogue.size.series, categoryId, (index) => {
            const series = catalogue.series(index);
            return {
              num: index + 1,
              name: series.name,
              series_id: series.id,
              cover: `${origin}/poster/${series.id}.svg`,
              plot: series.plot,
              rating: series.rating,
              category_id: series.category.id,
              season_count: series.seasons.length,
            };
          }),
      };
    case 'get_series_info': {
      const index = Number(query.get('series_id')) - 900_001;
      return {
        value: index >= 0 && index < catalogue.size.series ? seriesInfo(catalogue.series(index), origin) : [],
      };
    }
    case 'get_vod_info': {
      const index = Number(query.get('vod_id')) - 500_001;
      if (!(index >= 0 && index < catalogue.size.movies)) return { value: [] };
      const movie = catalogue.movie(index);
      const { cast, director, trailer } = catalogue.credits(index);
      return {
        value: {
          info: {
            plot: movie.plot,
            rating: movie.rating,
            genre: `${movie.category.name}, Mystery`,
            releasedate: `${movie.name.match(/\d{4}(?=\)$)/)}-03-21`,
            cast: cast.join(', '),
            director,
            youtube_trailer: trailer ?? '',
            backdrop_path: [`${origin}/backdrop/${movie.id}.svg`],
            duration_secs: 5400,
            duration: '01:30:00',
          },
          movie_data: { stream_id: movie.id, name: movie.name, container_extension: movie.extension },
        },
      };
    }
    case 'get_epg_batch': {
      const day = Date.parse(`${query.get('date') ?? ''}T00:00:00Z`);
      const from = Number.isNaN(day) ? nowMs : day;
      const ids = (query.get('stream_ids') ?? query.get('stream_id') ?? '').split(',').filter(Boolean);
      return {
        value: Object.fromEntries(
          ids.map((id) => [id, { epg_listings: listings(catalogue, Number(id), from, from + 86_400_000) }]),
        ),
      };
    }
    case 'get_simple_data_table': {
      const id = Number(query.get('stream_id'));
      return { value: { epg_listings: listings(catalogue, id, nowMs - 3 * 86_400_000, nowMs + 86_400_000) } };
    }
    default:
      return {
        value: {
          user_info: {
            username: account.username,
            auth: 1,
            status: 'Active',
            exp_date: String(account.expiresAt),
            max_connections: '2',
            active_cons: '0',
            allowed_output_formats: ['m3u8', 'ts'],
          },
          server_info: { url: origin, timezone: SERVER_TIME_ZONE.name },
        },
      };
  }
}

function listings(catalogue: Catalogue, streamId: number, fromMs: number, toMs: number) {
  return Array.from(catalogue.programmes(streamId, fromMs, toMs), (programme) => ({
    id: programme.id,
    title: base64(programme.title),
    description: base64(programme.description),
    start_timestamp: String(programme.startMs / 1000),
    stop_timestamp: String(programme.endMs / 1000),
  }));
}

/*
 * Answers the calls of an Xtream player API from a catalogue whose channels, movies and series are
 * looked up by index. xtreamReply chooses by the `action` parameter and returns either a finished
 * value or, for the three long lists, a function that starts a generator. The Panel decides on
 * variations in the shape of the fields, such as numbers sent as strings. Nothing is remembered
 * between calls: the current time comes in as nowMs, so equal arguments over the same catalogue
 * ask for the same things.
 */
import type { Catalogue, Category, Series } from './catalogue';
import type { Panel } from './panels';
import { SERVER_TIME_ZONE } from './streamAddress';

export interface Account {
  username: string;
  password: string;
  /** Seconds since the epoch. */
  expiresAt: number;
  /**
   * Only reported: xtreamReply answers an account of any status alike, with `auth: 1`.
   */
  status: 'Active' | 'Expired' | 'Banned' | 'Disabled';
}

const rawCategory = (category: Category) => ({
  category_id: category.id,
  category_name: category.name,
  parent_id: 0,
});

/**
 * Buffer.from takes the text as UTF-8, so a reader has to decode the bytes as UTF-8 too: "é"
 * becomes "w6k=".
 */
const base64 = (text: string) => Buffer.from(text).toString('base64');

/**
 * Builds one item at a time, when the consumer asks for it, so a long list is never held in memory
 * here. The category is known only once the item is built, so a filtered list still costs a pass
 * over the whole count.
 */
function* streams<T>(
  count: number,
  categoryId: string | null,
  item: (index: number) => T & { category_id: string },
) {
  for (let index = 0; index < count; index += 1) {
    const value = item(index);
    // A missing parameter is null and `category_id=` is an empty string; both let all items
    // through. The comparison is strict, so ids must stay strings.
    if (!categoryId || value.category_id === categoryId) yield value;
  }
}

const escapeSigns = (name: string) => name.replaceAll('<', '&lt;').replaceAll('>', '&gt;');

/**
 * Each entry of series.seasons is the number of episodes in that season. Indexes count from 0,
 * shown season and episode numbers from 1.
 */
function seriesInfo(series: Series, { countsEpisodes }: Panel, origin: string) {
  // Episode ids leave room for 10 seasons of 100 episodes: in series 900001, the third episode of
  // season 2 gets 900001 * 1000 + 100 + 2 + 1 = 900001103. A longer season would run into the ids
  // of the next one.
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
          episode_num: countsEpisodes ? episode + 1 : String(episode + 1),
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
  panel: Panel,
  origin: string,
  query: URLSearchParams,
  nowMs: number,
): { value: unknown } | { list: () => Iterable<unknown> } {
  const categoryId = query.get('category_id');
  // Applies to names in the three long lists; categories and the detail replies keep their signs.
  const nameOf = (name: string) => (panel.escapesNames ? escapeSigns(name) : name);
  // Supplies the category_id that `streams` filters by. Spreading `false` adds no key, so
  // category_ids is absent, not empty, on panels without long lists.
  const categoriesOf = ({ id }: Category) => ({
    category_id: id,
    ...(panel.hasLongLists && { category_ids: [Number(id)] }),
  });
  switch (query.get('action')) {
    case 'get_live_categories':
      return { value: catalogue.liveCategories.map(rawCategory) };
    case 'get_vod_categories':
      return { value: catalogue.movieCategories.map(rawCategory) };
    case 'get_series_categories':
      return { value: catalogue.seriesCategories.map(rawCategory) };
    case 'get_live_streams':
      // Each call of `list` starts a new generator from index 0.
      return {
        list: () =>
          streams(catalogue.size.channels, categoryId, (index) => {
            const channel = catalogue.channel(index);
            // With the extension "ts", indexes 3, 8, 13 and so on become "created_live" and the
            // others "live". An empty extension gives "live" as well.
            return {
              num: channel.number,
              name: nameOf(channel.name),
              // Any other word becomes the ending of the address.
              stream_type: channel.extension === 'ts' ? kindOf(index) : channel.extension || 'live',
              stream_id: channel.id,
              stream_icon: `${origin}/logo/${channel.id}.svg`,
              epg_channel_id: channel.tvgId,
              added: '1700000000',
              custom_sid: null,
              tv_archive: channel.archiveDays ? 1 : 0,
              direct_source: '',
              tv_archive_duration: daysOf(channel.archiveDays, panel),
              ...categoriesOf(channel.category),
            };
          }),
      };
    case 'get_vod_streams':
      return {
        list: () =>
          streams(catalogue.size.movies, categoryId, (index) => {
            const movie = catalogue.movie(index);
            // Ratings alternate: odd indexes send a number, even ones the stored value. The title
            // loses a year in brackets at its end, while the name keeps it.
            return {
              num: index + 1,
              name: nameOf(movie.name),
              stream_type: 'movie',
              stream_id: movie.id,
              // As many panels name them.
              stream_icon: `${origin}/poster/The%20Film%20${movie.id}.svg`,
              // As it was once stored.
              rating: index % 2 ? Number(movie.rating) : movie.rating,
              ...(panel.hasLongLists && { title: movie.name.replace(/ \(\d{4}\)$/, ''), plot: movie.plot }),
              container_extension: movie.extension,
              custom_sid: null,
              direct_source: '',
              ...categoriesOf(movie.category),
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
              name: nameOf(series.name),
              series_id: series.id,
              cover: `${origin}/poster/${series.id}.svg`,
              plot: series.plot,
              rating: series.rating,
              backdrop_path: null,
              episode_run_time: '0',
              ...categoriesOf(series.category),
            };
          }),
      };
    case 'get_series_info': {
      // Series 900003 is index 2. A missing id counts as 0 and so falls below the range.
      const index = Number(query.get('series_id')) - 900_001;
      return {
        value:
          index >= 0 && index < catalogue.size.series
            ? seriesInfo(catalogue.series(index), panel, origin)
            : [],
      };
    }
    case 'get_vod_info': {
      const index = Number(query.get('vod_id')) - 500_001;
      // The negated range check also catches NaN from an id that is no number, which `index < 0 ||
      // index >= size` would let through.
      if (!(index >= 0 && index < catalogue.size.movies)) return { value: { info: [] } };
      const movie = catalogue.movie(index);
      const { cast, director, trailer } = catalogue.credits(index);
      // The release year is read from the end of the name, so names must end in four digits in
      // brackets. The two durations state the same 90 minutes and have to change together.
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
      // Without a readable date the 24 hours begin now, otherwise at midnight UTC, not at midnight
      // in the server's zone.
      const from = Number.isNaN(day) ? nowMs : day;
      // `stream_ids` wins over `stream_id` whenever it is present. Empty parts are dropped, so
      // "7,,9" asks for 7 and 9, and a repeated id ends up as one key.
      const ids = (query.get('stream_ids') ?? query.get('stream_id') ?? '').split(',').filter(Boolean);
      return {
        value: Object.fromEntries(
          ids.map((id) => [id, { epg_listings: listings(catalogue, Number(id), from, from + 86_400_000) }]),
        ),
      };
    }
    case 'get_simple_data_table': {
      const id = Number(query.get('stream_id'));
      // Reaches three days back and one day ahead, whatever archive the channel has.
      return { value: { epg_listings: listings(catalogue, id, nowMs - 3 * 86_400_000, nowMs + 86_400_000) } };
    }
    default:
      // A missing or unknown action gets the account and server details. timestamp_now and
      // time_now describe the same moment.
      return {
        value: {
          user_info: {
            username: account.username,
            password: account.password,
            message: 'Welcome',
            auth: 1,
            status: account.status,
            exp_date: String(account.expiresAt),
            is_trial: '0',
            active_cons: '0',
            created_at: '1700000000',
            max_connections: '2',
            allowed_output_formats: ['m3u8', 'ts', 'rtmp'],
          },
          server_info: {
            url: new URL(origin).hostname,
            port: new URL(origin).port,
            https_port: '25463',
            server_protocol: 'http',
            rtmp_port: '25462',
            timezone: SERVER_TIME_ZONE.name,
            timestamp_now: Math.floor(nowMs / 1000),
            time_now: serverTime(nowMs),
          },
        },
      };
  }
}

/** Films in a loop are channels like all others. */
const kindOf = (index: number) => (index % 5 === 3 ? 'created_live' : 'live');

/**
 * Zero stays a number on every panel; 7 becomes "7" on those without long lists.
 */
const daysOf = (days: number, { hasLongLists }: Panel) => (hasLongLists || days === 0 ? days : String(days));

/**
 * Shifts the moment by the zone's hours and then reads it as UTC, so the time zone of the machine
 * has no influence. With an offset of 2, 22:30 UTC reads 00:30 on the next day.
 */
const serverTime = (ms: number) =>
  new Date(ms + SERVER_TIME_ZONE.hours * 3_600_000).toISOString().slice(0, 19).replace('T', ' ');

function listings(catalogue: Catalogue, streamId: number, fromMs: number, toMs: number) {
  // Start and end appear twice, as text in the server's zone and as seconds since the epoch. The
  // division does not round, so programmes need to begin and end on whole seconds.
  return Array.from(catalogue.programmes(streamId, fromMs, toMs), (programme) => ({
    id: programme.id,
    title: base64(programme.title),
    lang: 'en',
    start: serverTime(programme.startMs),
    end: serverTime(programme.endMs),
    description: base64(programme.description),
    start_timestamp: String(programme.startMs / 1000),
    stop_timestamp: String(programme.endMs / 1000),
  }));
}

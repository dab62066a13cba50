import type {
  LibraryChannel,
  LibraryEpisode,
  LibraryMovie,
  LibrarySeason,
  LibrarySeries,
} from '../libraryTypes';
import type { ItemRow } from './displayOrder';

type Columns = readonly (readonly [field: string, column: string])[];

const GROUPING: Columns = [
  ['group', 'group_name'],
  ['categoryId', 'category_id'],
];
const DETAILS: Columns = [
  ['cover', 'cover'],
  ['description', 'description'],
  ['rating', 'rating'],
  ['voteAverage', 'vote_average'],
  ['rating5Based', 'rating_5based'],
];
const CHANNEL: Columns = [
  ['url', 'url'],
  ['logo', 'logo'],
  ...GROUPING,
  ['tvgId', 'tvg_id'],
  ['epgChannelId', 'epg_channel_id'],
  ['streamId', 'stream_id'],
  ['containerExtension', 'container_extension'],
  ['tvArchive', 'tv_archive'],
  ['tvArchiveDuration', 'tv_archive_duration'],
];
const MOVIE: Columns = [
  ['streamUrl', 'stream_url'],
  ...DETAILS,
  ...GROUPING,
  ['containerExtension', 'container_extension'],
];
const SERIES: Columns = [...DETAILS, ...GROUPING, ['seasonCount', 'season_count']];
const EPISODE: Columns = [
  ['streamUrl', 'stream_url'],
  ['episodeNumber', 'episode_number'],
  ['containerExtension', 'container_extension'],
];

/** Fields of NULL columns stay absent. */
function copyFilled(
  target: Record<string, unknown>,
  source: Record<string, unknown>,
  columns: Columns,
): void {
  for (const [field, column] of columns) {
    const value = source[column];
    if (value !== null && value !== undefined) target[field] = value;
  }
}

function readItem(row: ItemRow, columns: Columns): Record<string, unknown> {
  const item: Record<string, unknown> = { id: row.id, providerOrder: row.sort_order, name: row.name };
  copyFilled(item, row, columns);
  item.isAdult = row.is_adult === 1;
  return item;
}

function readExtras(row: ItemRow): Record<string, unknown> {
  if (!row.raw_json) return {};
  try {
    const extras: unknown = JSON.parse(String(row.raw_json));
    return typeof extras === 'object' && extras !== null && !Array.isArray(extras) ? { ...extras } : {};
  } catch {
    return {};
  }
}

const CHANNEL_EXTRAS: Columns = [
  'catchupId',
  'catchupDays',
  'catchupSource',
  'catchupTimeZone',
  'playbackLocator',
].map((name) => [name, name] as const);
const MOVIE_EXTRAS: Columns = [['playbackLocator', 'playbackLocator']];

export function channelRowToChannel(row: ItemRow): LibraryChannel {
  const channel = readItem(row, CHANNEL);
  if (row.raw_json) copyFilled(channel, readExtras(row), CHANNEL_EXTRAS);
  return channel as unknown as LibraryChannel;
}

export function movieRowToMovie(row: ItemRow): LibraryMovie {
  const movie = readItem(row, MOVIE);
  if (row.raw_json) copyFilled(movie, readExtras(row), MOVIE_EXTRAS);
  return movie as unknown as LibraryMovie;
}

export function seriesRowToSeries(row: ItemRow): LibrarySeries {
  const series = readItem(row, SERIES);
  const { seasons } = readExtras(row);
  series.seasons = Array.isArray(seasons) ? seasons : [];
  return series as unknown as LibrarySeries;
}

export function episodeRowToEpisode(row: ItemRow): LibraryEpisode {
  const episode: Record<string, unknown> = { id: row.id, name: row.name };
  copyFilled(episode, row, EPISODE);
  return episode as unknown as LibraryEpisode;
}

/** Groups the rows, which come by season and episode number. Without rows the series keeps its own seasons. */
export function addEpisodesToSeries(series: LibrarySeries, rows: readonly ItemRow[]): LibrarySeries {
  if (rows.length === 0) return series;
  const seasons = new Map<number, LibrarySeason>();
  for (const row of rows) {
    const seasonNumber = Number(row.season_number);
    const season = seasons.get(seasonNumber) ?? {
      id: `${series.id}:season:${seasonNumber}`,
      name: `Season ${seasonNumber}`,
      seasonNumber,
      episodes: [],
    };
    season.episodes.push(episodeRowToEpisode(row));
    seasons.set(seasonNumber, season);
  }
  return { ...series, seasons: [...seasons.values()] };
}

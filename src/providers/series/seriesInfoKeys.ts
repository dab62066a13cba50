/** Where servers put episodes and seasons, and what they call things. The first that is present counts. */
export const SERIES_INFO_CONTAINER_PATHS = [
  ['episodes'],
  ['info', 'episodes'],
  ['data', 'episodes'],
  ['data', 'info', 'episodes'],
  ['series_data', 'episodes'],
  ['result', 'episodes'],
  ['seasons'],
  ['info', 'seasons'],
  ['data', 'seasons'],
  ['series_data', 'seasons'],
] as const;

export const EPISODE_ID_KEYS = [
  'id',
  'episode_id',
  'episodeId',
  'stream_id',
  'streamId',
  'movie_id',
  'movieId',
  'vod_id',
  'vodId',
] as const;

export const SEASON_NUMBER_KEYS = [
  'season_number',
  'season',
  'season_num',
  'seasonNumber',
  'name',
  'title',
] as const;

export const EPISODE_NUMBER_KEYS = [
  'episode_num',
  'episode_number',
  'episodeNum',
  'episodeNumber',
  'number',
  'num',
  'episode',
] as const;

export const CONTAINER_EXTENSION_KEYS = [
  'container_extension',
  'containerExtension',
  'extension',
  'container',
] as const;

export const EPISODE_CHILD_KEYS = ['episodes', 'items', 'data', 'list', 'records'] as const;

export const VIDEO_FILE_EXTENSIONS: ReadonlySet<string> = new Set([
  'avi',
  'flv',
  'm3u8',
  'm4v',
  'mkv',
  'mov',
  'mp4',
  'mpeg',
  'mpg',
  'ts',
  'webm',
  'wmv',
]);

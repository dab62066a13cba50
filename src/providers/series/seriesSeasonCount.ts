import { isJsonObject, type JsonObject } from '../jsonObject';
import {
  collectEpisodeRecords,
  findSeriesInfoContainers,
  getEpisodeSeasonNumber,
  hasEpisodeChildren,
  pickFrom,
} from './collectEpisodeRecords';
import { textValue } from './pickFirst';
import { SEASON_NUMBER_KEYS } from './seriesInfoKeys';

const COUNT_KEYS = ['seasonCount', 'seasons_count', 'season_count', 'total_seasons', 'num_seasons'] as const;
const COUNT_PLACES = [['info'], ['data'], ['data', 'info'], ['series_data'], ['result']] as const;
const SEASON_LISTS = [
  ['seasons'],
  ['info', 'seasons'],
  ['data', 'seasons'],
  ['series_data', 'seasons'],
] as const;

function sizeOf(value: unknown): number {
  if (Array.isArray(value)) return value.length;
  return isJsonObject(value) ? Object.keys(value).length : 0;
}

function readCount(value: unknown): number | undefined {
  if (typeof value === 'number' && Number.isFinite(value)) return Math.max(0, Math.trunc(value));
  const digits = typeof value === 'string' ? /\d+/.exec(value)?.[0] : undefined;
  if (digits !== undefined) return Number.parseInt(digits, 10);
  return sizeOf(value) || undefined;
}

function readStatedCount(value: JsonObject): number | undefined {
  for (const place of [value, ...findSeriesInfoContainers(value, COUNT_PLACES)]) {
    if (!isJsonObject(place)) continue;
    for (const candidate of pickFrom(place, COUNT_KEYS)) {
      const count = readCount(candidate);
      if (count !== undefined) return count;
    }
  }
  return undefined;
}

/** The size of a container that looks like a list of seasons, else 0. */
function countSeasonShapes(container: unknown): number {
  if (Array.isArray(container)) {
    const hasSeason = container.some(
      (element) =>
        isJsonObject(element) &&
        (hasEpisodeChildren(element) ||
          pickFrom(element, SEASON_NUMBER_KEYS).some((value) => textValue(value) !== undefined)),
    );
    return hasSeason ? container.length : 0;
  }
  return isJsonObject(container)
    ? Object.keys(container).filter((name) => /^\s*\d+\s*$/.test(name)).length
    : 0;
}

/** A count that the server states wins, also when it is 0; else what its lists imply. */
export function resolveSeriesSeasonCount(value: JsonObject): number {
  return (
    readStatedCount(value) ??
    (new Set(collectEpisodeRecords(value).map(getEpisodeSeasonNumber)).size ||
      Math.max(0, ...findSeriesInfoContainers(value, SEASON_LISTS).map(sizeOf)) ||
      Math.max(0, ...findSeriesInfoContainers(value).map(countSeasonShapes)))
  );
}

/** The server says that the series has no episodes, which is not the same as saying nothing. */
export function hasExplicitEmptySeriesInfo(reply: unknown): boolean {
  const containers = findSeriesInfoContainers(reply);
  return (
    containers.length > 0 &&
    containers.every((container) => typeof container === 'object' && sizeOf(container) === 0)
  );
}

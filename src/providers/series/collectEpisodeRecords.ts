import { isJsonObject, type JsonObject } from '../jsonObject';
import { pickFirstInteger, pickFirstString, textValue } from './pickFirst';
import {
  CONTAINER_EXTENSION_KEYS,
  EPISODE_CHILD_KEYS,
  EPISODE_ID_KEYS,
  EPISODE_NUMBER_KEYS,
  SEASON_NUMBER_KEYS,
  SERIES_INFO_CONTAINER_PATHS,
} from './seriesInfoKeys';

export interface EpisodeEntry {
  record: JsonObject;
  /** The number of the season around the record, when there is one. */
  seasonHint: number | undefined;
}

const COMMAND_KEYS = ['cmd', 'command', 'stalkerEpisodeNumber'] as const;

const isContainer = (value: unknown) => typeof value === 'object' && value !== null;
export const pickFrom = (record: JsonObject, keys: readonly string[]) => keys.map((key) => record[key]);
const hasText = (record: JsonObject, keys: readonly string[]) =>
  keys.some((key) => textValue(record[key]) !== undefined);

/** "0" stands for no id. */
export function getRawEpisodeId(record: JsonObject): string | undefined {
  return pickFrom(record, EPISODE_ID_KEYS)
    .map(textValue)
    .find((id) => id !== undefined && id !== '0');
}

export const hasEpisodeChildren = (record: JsonObject) =>
  pickFrom(record, EPISODE_CHILD_KEYS).some(isContainer);
const hasSpecificEpisodeId = (record: JsonObject) => hasText(record, EPISODE_ID_KEYS.slice(1));

/** The web address that a record brings itself; only its first filled member counts. */
export function getDirectAddress(record: JsonObject): string | undefined {
  const address = pickFirstString(
    record.stream_url,
    record.streamUrl,
    record.direct_source,
    record.directSource,
    record.url,
    getRawEpisodeId(record),
  );
  return address && /^https?:\/\//i.test(address) ? address : undefined;
}

/** A season that only says how many episodes it has; its id is no episode's. */
function isSeasonSummary(record: JsonObject): boolean {
  return (
    pickFirstInteger(record.season_number, record.seasonNumber, record.season_num) !== undefined &&
    hasText(record, ['episode_count', 'episodes_count']) &&
    !hasSpecificEpisodeId(record) &&
    !hasText(record, EPISODE_NUMBER_KEYS) &&
    !hasText(record, CONTAINER_EXTENSION_KEYS) &&
    !hasText(record, COMMAND_KEYS) &&
    getDirectAddress(record) === undefined
  );
}

export function findSeriesInfoContainers(
  reply: unknown,
  paths: readonly (readonly string[])[] = SERIES_INFO_CONTAINER_PATHS,
): unknown[] {
  const found: unknown[] = [];
  for (const path of paths) {
    let value: unknown = reply;
    for (const key of path) value = isJsonObject(value) ? value[key] : undefined;
    if (value !== undefined && value !== null) found.push(value);
  }
  return found;
}

function walk(
  value: unknown,
  seasonHint: number | undefined,
  visited: Set<object>,
  entries: EpisodeEntry[],
): void {
  if (typeof value !== 'object' || value === null || visited.has(value)) return;
  visited.add(value);
  if (Array.isArray(value)) {
    for (const element of value) walk(element, seasonHint, visited, entries);
    return;
  }
  const record = value as JsonObject;
  const hasChildren = hasEpisodeChildren(record);
  const isSummary = isSeasonSummary(record);
  if (isSummary && !hasChildren) return;
  if (!isSummary && getRawEpisodeId(record) && (!hasChildren || hasSpecificEpisodeId(record))) {
    entries.push({ record, seasonHint });
    return;
  }
  if (hasChildren) {
    const season = pickFirstInteger(...pickFrom(record, SEASON_NUMBER_KEYS)) ?? seasonHint;
    for (const child of pickFrom(record, EPISODE_CHILD_KEYS)) walk(child, season, visited, entries);
    return;
  }
  for (const [name, member] of Object.entries(record)) {
    const ownSeason = /^\s*\d+\s*$/.test(name) ? Number.parseInt(name, 10) : undefined;
    walk(member, seasonHint ?? ownSeason, visited, entries);
  }
}

/** Every episode that the reply holds, whatever shape the server gives it. */
export function collectEpisodeRecords(reply: unknown): EpisodeEntry[] {
  return findSeriesInfoContainers(reply).flatMap((container) => {
    const entries: EpisodeEntry[] = [];
    walk(container, undefined, new Set(), entries);
    return entries;
  });
}

export function getEpisodeSeasonNumber({ record, seasonHint }: EpisodeEntry): number {
  return (
    pickFirstInteger(
      seasonHint,
      record.season,
      record.season_number,
      record.season_num,
      record.seasonNumber,
    ) ?? 1
  );
}

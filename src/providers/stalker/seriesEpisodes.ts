import { normalizeStalkerMediaId } from '../../core/providerAddresses/stalkerIds';
import { isJsonObject, type JsonObject } from '../jsonObject';
import type { PortalCall } from './PortalConnection';
import type { OperationScope } from './PortalRequests';
import { invalidResponse, StalkerProviderError } from './StalkerProviderError';
import { parseStalkerPageResponse, walkStalkerPages } from './stalkerPages';
import { strictInteger } from './strictInteger';

/** All that a portal lists below a title; nothing where it does not know titles of this type. */
async function listParts(
  call: PortalCall,
  { type, ...title }: { type: 'series' | 'vod'; movie_id: string; season_id: string | number },
  maxPages: number,
  scope: OperationScope,
): Promise<unknown[] | undefined> {
  const list = {
    type,
    ...title,
    series_id: title.movie_id,
    episode_id: 0,
    category: '*',
    sortby: 'added',
    not_ended: 0,
  };
  let isUnpaged = false;
  let isUnknown = false;
  const pages = walkStalkerPages({
    async loadPage(page) {
      const reply = await call('get_ordered_list', { ...list, p: page, page }, type, scope);
      isUnknown = reply.js === false;
      isUnpaged = Array.isArray(reply.js);
      return isUnknown ? { items: [] } : parseStalkerPageResponse(reply);
    },
    maxPages,
    moved: () => invalidResponse('series detail page moved unexpectedly'),
    changed: () => invalidResponse('series detail totals changed'),
    endless: () => new StalkerProviderError('limit', 'series detail page limit exceeded'),
  });
  const records: unknown[] = [];
  let announced: number | undefined;
  for await (const { items, number, totalPages, totalItems, isLast } of pages) {
    announced = totalItems;
    for (const item of items) records.push(item);
    if (isUnpaged) break;
    if (items.length === 0) {
      const isEnd = isLast || totalPages === undefined || (number === 1 && !totalItems);
      if (!isEnd) throw invalidResponse('series details contain an empty page');
      break;
    }
  }
  if (announced !== undefined && records.length !== announced) {
    throw invalidResponse('series detail totals are incomplete');
  }
  return isUnknown ? undefined : records;
}

/** Some portals keep series among their films, and list the episodes of each season. */
async function listEpisodes(
  call: PortalCall,
  seriesId: string,
  maxPages: number,
  scope: OperationScope,
): Promise<unknown[]> {
  const list = (seasonId: string | number) =>
    listParts(call, { type: 'vod', movie_id: seriesId, season_id: seasonId }, maxPages, scope);
  const episodes: unknown[] = [];
  for (const [index, season] of ((await list(0)) ?? []).filter(isJsonObject).entries()) {
    const seasonId = normalizeStalkerMediaId(season);
    if (!season.is_season || !seasonId) continue;
    const number = seasonNumberOf(season, index);
    for (const [position, episode] of ((await list(seasonId)) ?? []).filter(isJsonObject).entries()) {
      if (!episode.is_episode) continue;
      const episodeNumber = strictInteger(episode.series_number, 'series episode number') || position + 1;
      episodes.push({
        id: episode.id,
        name: episode.name,
        season: number,
        episode_num: episodeNumber,
        stalkerSeasonId: seasonId,
        stalkerEpisodeNumber: episodeNumber,
      });
    }
  }
  return episodes;
}

/** All episodes of a series, whether the portal lists them or only the seasons with their episode numbers. */
export async function fetchSeriesEpisodes(
  call: PortalCall,
  seriesId: string,
  maxPages: number,
  scope: OperationScope,
): Promise<unknown[]> {
  const title = { type: 'series', movie_id: seriesId, season_id: 0 } as const;
  const records = await listParts(call, title, maxPages, scope);
  if (!records) return listEpisodes(call, seriesId, maxPages, scope);
  return records.flatMap((record, position) => expandSeason(seriesId, record, position));
}

function seasonNumberOf(season: JsonObject, position: number): number {
  const label = 'season number';
  const name = typeof season.name === 'string' ? season.name : '';
  // They come last, and would take the number of the next season.
  const digits = /^specials$/i.test(name) ? 0 : /\d+/.exec(name)?.[0];
  return (
    strictInteger(season.season_number ?? season.season, label) ??
    strictInteger(digits, label) ??
    position + 1
  );
}

/** A season names its episodes by number only; they all play by the season's command. */
function expandSeason(seriesId: string, season: unknown, position: number): unknown[] {
  if (!isJsonObject(season) || !Array.isArray(season.series)) return [season];
  if (season.series.length === 0) return [];
  const ownId = normalizeStalkerMediaId(season);
  const command = season.cmd ?? season.command;
  if (!ownId || typeof command !== 'string' || !command.trim()) {
    throw invalidResponse('invalid series season');
  }
  const seasonNumber = seasonNumberOf(season, position);
  // Many portals give each season the id of its series.
  const seasonId = ownId === seriesId ? `${seriesId}:${seasonNumber}` : ownId;
  return season.series.map((entry) => {
    const number = strictInteger(entry, 'series episode number', 1);
    if (number === undefined) throw invalidResponse('invalid series episode number');
    return {
      id: `stalker-season-${encodeURIComponent(JSON.stringify([seriesId, seasonId, number]))}`,
      name: `Episode ${number}`,
      season: seasonNumber,
      episode_num: number,
      cmd: command,
      stalkerSeasonId: seasonId,
      stalkerEpisodeNumber: number,
    };
  });
}

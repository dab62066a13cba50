import type { EpgProgram, EpgRecord } from '../../library/epgTypes';
import { getEpgDatabase } from '../../library/guide/epgDatabase';
import { queryProviderEpgSearch } from '../../library/guide/queryProviderEpgSearch';
import type { LibraryChannel } from '../../library/libraryTypes';
import { normalizeProviderLibrarySearchText } from '../../library/normalizeProviderLibrarySearchText';
import type { Scoped } from '../../library/scoping/scopeProviderLibraryItem';
import { type GuideHit, toGuideHit } from './SearchHit';

/** The channels that people see for these keys of the guide. */
export type FindChannels = (
  keys: readonly string[],
  providerId?: string,
) => Promise<ReadonlyMap<string, Scoped<LibraryChannel>>>;

interface GuideSearch {
  search: string;
  findChannels: FindChannels;
  canShowAdultResults: boolean;
  limit: number;
  nowMs?: number;
}

/** So many channels are looked up at once: a short word is in the titles of thousands. */
const KEYS_AT_ONCE = 200;

/** Programmes that run or come and have the text in their titles, each with its channel. */
export async function queryEpgSearchResults({
  epg,
  search,
  findChannels,
  canShowAdultResults,
  limit,
  nowMs = Date.now(),
  providerId,
}: GuideSearch & { epg: EpgRecord; providerId?: string }): Promise<GuideHit[]> {
  const text = normalizeProviderLibrarySearchText(search);
  if (!text || limit <= 0) return [];
  const matches: { program: EpgProgram; keys: string[] }[] = [];
  for (const [key, programs] of Object.entries(epg)) {
    for (const program of programs) {
      if (program.end <= nowMs || !normalizeProviderLibrarySearchText(program.title).includes(text)) continue;
      matches.push({ program, keys: [key, program.channelId].filter(Boolean) });
    }
  }
  const hits: GuideHit[] = [];
  for (let start = 0; start < matches.length && hits.length < limit; start += KEYS_AT_ONCE) {
    const some = matches.slice(start, start + KEYS_AT_ONCE);
    const channels = await findChannels([...new Set(some.flatMap(({ keys }) => keys))], providerId);
    for (const { program, keys } of some) {
      const channel = keys.map((key) => channels.get(key)).find(Boolean);
      if (channel && (canShowAdultResults || !channel.isAdult)) hits.push(toGuideHit(program, channel));
    }
  }
  return hits.slice(0, limit);
}

/** The same in the stored guides, over all their days. One that cannot be read is left out. */
export async function queryStoredEpgSearchResults({
  providerIds,
  ...search
}: GuideSearch & { providerIds: readonly string[] }): Promise<GuideHit[]> {
  const { limit, nowMs = Date.now() } = search;
  const hits: GuideHit[] = [];
  for (const providerId of new Set(providerIds)) {
    const budget = limit - hits.length;
    if (budget <= 0) break;
    const epg = await getEpgDatabase()
      .then((db) => queryProviderEpgSearch(db, providerId, search.search, { nowMs, limit: budget }))
      .catch((): EpgRecord => ({}));
    hits.push(...(await queryEpgSearchResults({ ...search, epg, providerId, limit: budget })));
  }
  return hits.sort((one, other) => one.programStart - other.programStart);
}

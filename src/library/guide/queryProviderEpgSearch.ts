import type { SqlDatabase } from '../../native/sqlEngine';
import type { EpgRecord } from '../epgTypes';
import { normalizeProviderLibrarySearchText, SEARCHED_AS } from '../normalizeProviderLibrarySearchText';
import { chunkChannelKeys, placeholders } from './channelKeyLists';
import { compareByStart, EPG_ROW_COLUMNS, type EpgRow, epgRowsToRecord } from './epgRowsToRecord';

const DEFAULT_LIMIT = 100;
const HIGHEST_LIMIT = 500;

export interface EpgSearchOptions {
  channelKeys?: Iterable<string>;
  nowMs?: number;
  /** How far ahead a programme may start. */
  horizonMs?: number | null;
  limit?: number;
}

function searchLimit(limit: number | undefined): number {
  if (!Number.isFinite(limit)) return DEFAULT_LIMIT;
  return Math.max(1, Math.min(HIGHEST_LIMIT, Math.trunc(limit as number)));
}

/** The programmes not yet over whose title contains the text, the earliest first. */
export async function queryProviderEpgSearch(
  db: SqlDatabase,
  providerId: string,
  text: string,
  options: EpgSearchOptions = {},
): Promise<EpgRecord> {
  const { nowMs = Date.now(), horizonMs } = options;
  const searchKey = normalizeProviderLibrarySearchText(text);
  if (!providerId || !searchKey) return epgRowsToRecord([]);
  // What people type is text: their "%" and "_" are no wildcards.
  const pattern = `%${searchKey.replace(/[\\%_]/g, '\\$&')}%`;
  // Guides that earlier versions have stored still know titles by these letters. Most search texts have none.
  const title = Object.entries(SEARCHED_AS)
    .filter(
      ([own, plain]) => text.toLowerCase().includes(own) || (plain === 'σ' && searchKey.includes(plain)),
    )
    .reduce((column, [own, plain]) => `replace(${column}, '${own}', '${plain}')`, 'search_title');
  const limit = searchLimit(options.limit);
  const latestStart = Number.isFinite(horizonMs) ? [nowMs + (horizonMs as number)] : [];

  const found: EpgRow[][] = [];
  const chunks = chunkChannelKeys(options.channelKeys);
  for (const keys of chunks.length > 0 ? chunks : [[]]) {
    const ofKeys = keys.length > 0 ? `AND channel_key IN (${placeholders(keys)})` : '';
    found.push(
      await db.all<EpgRow>(
        `SELECT ${EPG_ROW_COLUMNS} FROM epg_programs
        WHERE provider_id = ? ${ofKeys} AND end > ? AND ${title} LIKE ? ESCAPE '\\' AND expires_at > ?
          ${latestStart.length > 0 ? 'AND start <= ?' : ''}
        ORDER BY start LIMIT ?`,
        [providerId, ...keys, nowMs, pattern, Date.now(), ...latestStart, limit],
      ),
    );
  }
  return epgRowsToRecord(found.flat().sort(compareByStart).slice(0, limit));
}

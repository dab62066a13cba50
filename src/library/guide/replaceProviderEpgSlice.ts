import type { ShouldContinue } from '../../core/timing/createShouldContinue';
import type { SqlDatabase } from '../../native/sqlEngine';
import type { EpgProgram } from '../epgTypes';
import { chunkChannelKeys, placeholders } from './channelKeyLists';
import { EPG_DB_DEFAULT_TTL_MS } from './epgLimits';
import { inGuideTransaction } from './guideWriteTurns';
import { insertEpgPrograms, resolveEpgInsertRows } from './insertEpgPrograms';
import { mergeEpgProgramSlice, SAME_START_MS } from './mergeEpgProgramSlice';
import { queryProviderEpgWindow } from './queryProviderEpgWindow';
import { cancellationCheck } from './XmltvImportCancelledError';

export interface EpgSliceOptions {
  providerId: string;
  /** Each under the key of its `channelId`. */
  programs: readonly EpgProgram[];
  /** Missing or empty: the channels that the programmes name. */
  channelKeys?: readonly string[];
  windowStartMs: number;
  windowEndMs: number;
  timestamp?: number;
  ttlMs?: number;
  /** Keeps what is stored in the window and adds to it. */
  preserveExisting?: boolean;
  /** Keeps what is stored of the time before and after the new programmes of a channel. */
  keepsRest?: boolean;
  /** `false` leaves the profile's time stamp alone. */
  updateFreshness?: boolean;
  /** The profile's guide no longer counts as made of its published sources. */
  clearSourcePublication?: boolean;
  shouldContinue?: ShouldContinue;
}

/** What is stored of the time before and after the new programmes of each channel, which are sorted. */
function restOf(stored: readonly EpgProgram[], told: readonly EpgProgram[]): EpgProgram[] {
  const spans = new Map<string, { first: EpgProgram; last: EpgProgram }>();
  for (const program of told) {
    const { first } = spans.get(program.channelId) ?? { first: program };
    spans.set(program.channelId, { first, last: program });
  }
  return stored.flatMap((program) => {
    const { first, last } = spans.get(program.channelId) ?? {};
    if (!first || !last || program.end <= first.start || program.start >= last.end) return program;
    // Of a programme that was put off by so little, the merge would keep this beginning and drop the rest.
    if (first.start - program.start <= SAME_START_MS) return [];
    return { ...program, end: first.start };
  });
}

/** Writes the programmes of some channels over what is stored for them in a time window; gives their number. */
export async function replaceProviderEpgSlice(db: SqlDatabase, options: EpgSliceOptions): Promise<number> {
  const { providerId, programs, channelKeys, windowStartMs, windowEndMs, timestamp = Date.now() } = options;
  const throwIfStopped = cancellationCheck(options.shouldContinue, 'EPG slice publication cancelled');
  throwIfStopped();

  const keyChunks = chunkChannelKeys(
    channelKeys?.length ? channelKeys : programs.map((program) => program.channelId),
  );
  if (keyChunks.length === 0) return 0;
  const keys = new Set(keyChunks.flat());
  const incoming = mergeEpgProgramSlice(
    [],
    programs.filter(
      ({ channelId, start, end }) => keys.has(channelId) && end >= windowStartMs && start <= windowEndMs,
    ),
  );
  const rowsPerStatement = await resolveEpgInsertRows(db);
  throwIfStopped();

  return inGuideTransaction(db, async (transaction) => {
    throwIfStopped();
    let written = incoming;
    if (options.preserveExisting || options.keepsRest) {
      const records = await queryProviderEpgWindow(transaction, providerId, keys, windowStartMs, windowEndMs);
      throwIfStopped();
      const stored = Object.values(records).flat();
      written = mergeEpgProgramSlice(options.keepsRest ? restOf(stored, incoming) : stored, incoming);
    }
    for (const chunk of keyChunks) {
      await transaction.run(
        `DELETE FROM epg_programs
        WHERE provider_id = ? AND channel_key IN (${placeholders(chunk)}) AND end >= ? AND start <= ?`,
        [providerId, ...chunk, windowStartMs, windowEndMs],
      );
      throwIfStopped();
    }
    const expiresAt = timestamp + (options.ttlMs ?? EPG_DB_DEFAULT_TTL_MS);
    await insertEpgPrograms(
      transaction,
      { providerId, expiresAt, rowsPerStatement },
      written,
      throwIfStopped,
    );
    if (options.updateFreshness !== false) {
      await transaction.run('INSERT OR REPLACE INTO epg_meta (provider_id, updated_at) VALUES (?, ?)', [
        providerId,
        timestamp,
      ]);
    }
    if (options.clearSourcePublication) {
      await transaction.run('DELETE FROM epg_publications WHERE provider_id = ?', [providerId]);
    }
    return written.length;
  });
}

import type { ShouldContinue } from '../../core/timing/createShouldContinue';
import type { SqlDatabase } from '../../native/sqlEngine';
import type { EpgProgram } from '../epgTypes';
import { changeManyEpgPrograms, deleteEpgPrograms } from './changeManyEpgPrograms';
import { EPG_DB_DEFAULT_TTL_MS } from './epgLimits';
import { isEpgSourceId } from './epgSourceIds';
import { dropSourceTables, newImportTable } from './epgSourceTables';
import { betweenGuideTransactions, inGuideTransaction } from './guideWriteTurns';
import { insertEpgPrograms, resolveEpgInsertRows } from './insertEpgPrograms';
import { normalizeEpgPrograms } from './normalizeEpgProgram';
import { requireRoomForGuide } from './requireRoomForGuide';
import { cancellationCheck } from './XmltvImportCancelledError';

const OF_PROVIDER = 'provider_id = ?';

export interface EpgHttpValidators {
  etag?: string | null;
  lastModified?: string | null;
}

export interface ProviderEpgImportOptions {
  shouldContinue?: ShouldContinue;
  /** The time from which the rows' lifetime counts. */
  timestamp?: number;
  expiresAt?: number;
  ttlMs?: number;
  /** `false` adds to the rows that the id has. */
  clearExisting?: boolean;
  /** `false` leaves the id's time stamp alone. */
  updateFreshness?: boolean;
  validators?: EpgHttpValidators;
}

export interface ProviderEpgImport {
  /** Gives the number of programmes that were fit to be stored. */
  insertBatch(programs: readonly EpgProgram[]): Promise<number>;
  /**
   * Publishes what was staged; of a profile's source it only keeps it for the publication of all of them. After a
   * failure the staged rows are still there.
   */
  commit(timestamp?: number): Promise<void>;
  /** Drops what was staged; after a commit it does nothing. */
  rollback(): Promise<void>;
}

/**
 * Starts to fill a table of its own with the guide of one id, so that reading a long document never holds
 * the write lock and readers see the old guide until the new one is whole.
 */
export async function beginProviderEpgImport(
  db: SqlDatabase,
  providerId: string,
  options: ProviderEpgImportOptions = {},
): Promise<ProviderEpgImport> {
  const { shouldContinue, timestamp = Date.now(), validators } = options;
  const throwIfStopped = cancellationCheck(shouldContinue, 'EPG import publication cancelled');
  throwIfStopped();
  const expiresAt = options.expiresAt ?? timestamp + (options.ttlMs || EPG_DB_DEFAULT_TTL_MS);
  const rowsPerStatement = await resolveEpgInsertRows(db);
  throwIfStopped();
  const table = newImportTable();
  const isSource = isEpgSourceId(providerId);
  await inGuideTransaction(db, async (transaction) => {
    // Its document has changed, and nothing is published without the new copy: until then both would take room.
    await dropSourceTables(transaction, OF_PROVIDER, [providerId]);
    await transaction.exec(`CREATE TABLE ${table} AS SELECT * FROM epg_programs WHERE 0`);
  });
  // The long id of a source in each row would take a fifth of its table, and the publication puts its own there.
  const target = { table, providerId: isSource ? '' : providerId, expiresAt, rowsPerStatement };
  let staged = 0;
  let closed = false;

  const requireOpen = () => {
    if (closed) throw new Error('EPG import session is closed');
  };

  return {
    async insertBatch(programs) {
      requireOpen();
      throwIfStopped();
      const rows = normalizeEpgPrograms(programs);
      staged += rows.length;
      await betweenGuideTransactions(() => insertEpgPrograms(db, target, rows, throwIfStopped));
      return rows.length;
    },

    async commit(publishedAt = Date.now()) {
      requireOpen();
      if (!Number.isFinite(publishedAt)) throw new Error('Invalid EPG publication timestamp');
      throwIfStopped();
      await inGuideTransaction(db, async (transaction) => {
        throwIfStopped();
        if (isSource) {
          await dropSourceTables(transaction, OF_PROVIDER, [providerId]);
          // Copies lay there before they had tables of their own.
          await deleteEpgPrograms(transaction, OF_PROVIDER, [providerId]);
        } else {
          await requireRoomForGuide(transaction, providerId, [table]);
          await changeManyEpgPrograms(transaction, staged, async () => {
            if (options.clearExisting !== false) {
              await transaction.run(`DELETE FROM epg_programs WHERE ${OF_PROVIDER}`, [providerId]);
            }
            await transaction.run(`INSERT OR REPLACE INTO epg_programs SELECT * FROM ${table}`);
          });
        }
        if (options.updateFreshness !== false) {
          await transaction.run('INSERT OR REPLACE INTO epg_meta (provider_id, updated_at) VALUES (?, ?)', [
            providerId,
            publishedAt,
          ]);
        }
        // The table's name is new for each import, so it tells one publication from the next.
        await transaction.run(
          'INSERT OR REPLACE INTO epg_http_validators (provider_id, etag, last_modified, revision) VALUES (?, ?, ?, ?)',
          [providerId, validators?.etag, validators?.lastModified, table],
        );
        if (!isSource) await transaction.run(`DROP TABLE ${table}`);
        throwIfStopped();
      });
      closed = true;
    },

    async rollback() {
      if (closed) return;
      await betweenGuideTransactions(() => db.exec(`DROP TABLE IF EXISTS ${table}`));
      closed = true;
    },
  };
}

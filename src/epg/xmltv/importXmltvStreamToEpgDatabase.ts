import { MAX_NATIVE_XMLTV_STREAM_BYTES } from '../../core/http/epgDownloadLimits';
import { createShouldContinue } from '../../core/timing/createShouldContinue';
import { type EpgLookupChannel, getRelevantEpgKeysForChannels } from '../../library/epgLookup/epgLookupKeys';
import type { EpgProgram } from '../../library/epgTypes';
import { beginProviderEpgImport, type EpgHttpValidators } from '../../library/guide/beginProviderEpgImport';
import { EPG_DB_IMPORT_BATCH_SIZE } from '../../library/guide/epgLimits';
import { cancellationCheck } from '../../library/guide/XmltvImportCancelledError';
import { clock } from '../../native/clock';
import type { SqlDatabase } from '../../native/sqlEngine';
import { parseXmltvProgrammeBlock, type XmltvProgramme } from './parseXmltvProgrammeBlock';
import { readXmltvStream, type XmltvStreamLimits } from './readXmltvStream';
import { unpackGzip } from './unpackGzip';
import { createXmltvDocumentValidator } from './XmltvDocumentValidator';

const BLOCKS_PER_PAUSE = 100;
const LONGEST_HOLD_MS = 16;
/** Reading goes on while these are written; a slow database still slows the download. */
const BATCHES_AHEAD = 2;
const PROGRESS_INTERVAL_MS = 500;

export interface XmltvImportStats {
  bytesRead: number;
  /** 0 when unknown. */
  totalBytes: number;
  parsedPrograms: number;
  /** Those that the guide database took. */
  importedPrograms: number;
  /** Those of other channels. */
  skippedPrograms: number;
}

export interface XmltvImportOptions extends XmltvStreamLimits {
  db: SqlDatabase;
  providerId: string;
  stream: ReadableStream<Uint8Array>;
  totalBytes?: number;
  /** Only their programmes are imported; with an empty list all are. */
  channels: readonly EpgLookupChannel[];
  timestamp?: number;
  clearExisting?: boolean;
  validators?: EpgHttpValidators;
  maxBytes?: number;
  onProgress?(stats: XmltvImportStats): void;
}

function toEpgProgram({ channelId, start, end, title, description }: XmltvProgramme): EpgProgram {
  return { id: `${channelId}_${start}`, channelId, title, description, start, end };
}

/**
 * Brings a guide document into the guide database piece by piece and publishes it only once the whole document
 * has proved sound. A failure leaves a profile's former guide as it was; the former copy of a document is gone by then.
 */
export async function importXmltvStreamToEpgDatabase(options: XmltvImportOptions): Promise<XmltvImportStats> {
  const { db, providerId, onProgress, timestamp = clock.now() } = options;
  const { totalBytes = 0, maxBytes = MAX_NATIVE_XMLTV_STREAM_BYTES } = options;
  const shouldContinue = createShouldContinue(options);
  const throwIfStopped = cancellationCheck(shouldContinue);
  const channelKeys = getRelevantEpgKeysForChannels(options.channels);
  const decoder = new TextDecoder('utf-8', { fatal: true });
  const validator = createXmltvDocumentValidator();
  const stats: XmltvImportStats = {
    bytesRead: 0,
    totalBytes: Number.isFinite(totalBytes) ? Math.max(0, totalBytes) : 0,
    parsedPrograms: 0,
    importedPrograms: 0,
    skippedPrograms: 0,
  };
  const session = await beginProviderEpgImport(db, providerId, {
    timestamp,
    clearExisting: options.clearExisting,
    validators: options.validators,
    shouldContinue,
  });

  let reportedAt = Number.NEGATIVE_INFINITY;
  const report = (isDue = clock.monotonicNow() - reportedAt >= PROGRESS_INTERVAL_MS) => {
    if (!isDue) return;
    reportedAt = clock.monotonicNow();
    onProgress?.({ ...stats });
  };

  let pausedAt = clock.monotonicNow();
  let blocksSincePause = 0;
  const pause = async () => {
    await clock.yieldToUi();
    throwIfStopped();
    pausedAt = clock.monotonicNow();
    blocksSincePause = 0;
  };

  let batch: EpgProgram[] = [];
  const writing: Promise<number>[] = [];
  /** Waits until at most `most` batches are still being written. */
  const writeOn = async (most: number) => {
    while (writing.length > most) stats.importedPrograms += (await writing.shift()) ?? 0;
  };
  const flush = async () => {
    if (batch.length === 0) return;
    const written = session.insertBatch(batch);
    // Its failure shows when its turn comes to be waited for.
    written.catch(() => {});
    writing.push(written);
    batch = [];
    await writeOn(BATCHES_AHEAD);
    report();
    await pause();
  };

  const importProgrammes = async () => {
    for (const block of validator.takeProgrammes()) {
      const programme = parseXmltvProgrammeBlock(block, channelKeys);
      if (programme) {
        stats.parsedPrograms++;
        if (channelKeys.size === 0 || channelKeys.has(programme.channelId))
          batch.push(toEpgProgram(programme));
        else stats.skippedPrograms++;
      }
      blocksSincePause++;
      const isPauseDue =
        blocksSincePause >= BLOCKS_PER_PAUSE || clock.monotonicNow() - pausedAt >= LONGEST_HOLD_MS;
      if (batch.length === EPG_DB_IMPORT_BATCH_SIZE) await flush();
      else if (isPauseDue) await pause();
    }
  };

  try {
    report();
    for await (const bytes of readXmltvStream(
      unpackGzip(options.stream, () => {
        stats.totalBytes = 0;
      }),
      options,
    )) {
      stats.bytesRead += bytes.length;
      if (stats.bytesRead > maxBytes) throw new Error('XMLTV exceeds stream size limit');
      validator.push(decoder.decode(bytes, { stream: true }));
      await importProgrammes();
      report();
    }
    validator.push(decoder.decode());
    validator.finish();
    await importProgrammes();
    await flush();
    await writeOn(0);
    if (stats.importedPrograms === 0) throw new Error('XMLTV contains no matching programmes');
    throwIfStopped();
    await session.commit(timestamp);
    report(true);
    return stats;
  } catch (error) {
    await Promise.allSettled(writing);
    // What cannot be dropped now goes at the next open; the caller needs the first failure.
    await session.rollback().catch(() => {});
    throw error;
  }
}

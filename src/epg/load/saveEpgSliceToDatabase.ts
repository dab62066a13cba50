import { chunkValues } from '../../core/database/chunkValues';
import { logger } from '../../core/logging/logger';
import type { EpgRecord } from '../../library/epgTypes';
import { deleteEndedPrograms } from '../../library/guide/deleteEpg';
import { closeEpgWriteDatabase, getEpgWriteDatabase } from '../../library/guide/epgDatabase';
import { type EpgSliceOptions, replaceProviderEpgSlice } from '../../library/guide/replaceProviderEpgSlice';
import { clock } from '../../native/clock';

/** The guide of all channels at once would hold the screens for a second and the write lock for many. */
const CHANNELS_AT_ONCE = 200;
/** Documents tell of days that are over, and may not come again for a while. */
const KEPT_OF_DOCUMENTS_MS = 2 * 86_400_000;

export interface EpgSliceTarget
  extends Pick<
    EpgSliceOptions,
    | 'providerId'
    | 'windowStartMs'
    | 'windowEndMs'
    | 'preserveExisting'
    | 'keepsRest'
    | 'clearSourcePublication'
  > {
  channelKeys: readonly string[];
  shouldContinue(): boolean;
}

/**
 * Stores a guide that came without a document. The profile's time stamp follows with the last channels, so that a guide
 * that was written in part does not count as fresh.
 */
export async function saveEpgSliceToDatabase(epg: EpgRecord, target: EpgSliceTarget): Promise<void> {
  const { clearSourcePublication, ...slice } = target;
  const timestamp = clock.now();
  const db = await getEpgWriteDatabase();
  try {
    const keptMs = target.preserveExisting ? KEPT_OF_DOCUMENTS_MS : 0;
    await deleteEndedPrograms(db, target.providerId, target.windowStartMs - keptMs);
    const chunks = chunkValues(target.channelKeys, CHANNELS_AT_ONCE);
    for (const [index, channelKeys] of chunks.entries()) {
      if (!target.shouldContinue()) return;
      const isLast = index === chunks.length - 1;
      await replaceProviderEpgSlice(db, {
        ...slice,
        channelKeys,
        programs: channelKeys.flatMap((key) => (epg[key] ?? []).map((each) => ({ ...each, channelId: key }))),
        timestamp,
        updateFreshness: isLast,
        clearSourcePublication: isLast && clearSourcePublication,
      });
    }
  } catch (error) {
    logger.warn('[EPG] Failed to write EPG database slice', error);
    throw error;
  } finally {
    await closeEpgWriteDatabase(db);
  }
}

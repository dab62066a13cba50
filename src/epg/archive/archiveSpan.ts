import { getCatchupWindowMs } from '../../library/catchup/catchupSupport';
import type { LibraryChannel } from '../../library/libraryTypes';

export interface ArchiveSpan {
  fromMs: number;
  toMs: number;
}

/** The part of the window that lies in the channel's archive; nothing when none does. */
export function archivePartOfWindow(
  channel: LibraryChannel,
  { fromMs, toMs }: ArchiveSpan,
  nowMs: number,
): ArchiveSpan | null {
  const part = { fromMs: Math.max(fromMs, nowMs - getCatchupWindowMs(channel)), toMs: Math.min(toMs, nowMs) };
  return Number.isFinite(part.fromMs) && part.toMs > part.fromMs ? part : null;
}

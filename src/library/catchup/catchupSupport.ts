import { clock } from '../../native/clock';
import type { LibraryChannel } from '../libraryTypes';

const DAY_MS = 86_400_000;
/** What providers keep when they only say that there is an archive. */
const ASSUMED_ARCHIVE_DAYS = 7;

export type CatchupChannel = Partial<
  Pick<
    LibraryChannel,
    'tvArchive' | 'tvArchiveDuration' | 'catchupDays' | 'catchupTimeZone' | 'streamId' | 'url'
  >
>;

function isFlagged({ tvArchive }: CatchupChannel): boolean {
  return String(tvArchive) === '1';
}

export function hasCatchupSupport(channel: CatchupChannel): boolean {
  return isFlagged(channel) || Number(channel.catchupDays) > 0 || Number(channel.tvArchiveDuration) > 0;
}

/** How many days back the archive reaches; 0 without one. */
export function getCatchupDays(channel: CatchupChannel): number {
  const stated = [channel.catchupDays, channel.tvArchiveDuration]
    .map(Number)
    .find((days) => Number.isFinite(days) && days > 0);
  return stated ?? (isFlagged(channel) ? ASSUMED_ARCHIVE_DAYS : 0);
}

export function getCatchupWindowMs(channel: CatchupChannel): number {
  return getCatchupDays(channel) * DAY_MS;
}

export function isProgramCatchupAvailable(
  channel: CatchupChannel,
  start: Date | number,
  end: Date | number,
): boolean {
  const nowMs = clock.now();
  const windowMs = getCatchupWindowMs(channel);
  return windowMs > 0 && Number(end) <= nowMs && Number(start) >= nowMs - windowMs;
}

export function resolveEpgProgramPressAction({
  nowMs,
  programEndMs,
  isCatchupAvailable,
}: {
  nowMs: number;
  programStartMs: number;
  programEndMs: number;
  isCatchupAvailable: boolean;
}): 'playCatchup' | 'tuneLive' {
  return nowMs >= programEndMs && isCatchupAvailable ? 'playCatchup' : 'tuneLive';
}

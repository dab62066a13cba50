import { findCurrentProgram } from '../../../epg/nowNext/currentProgram';
import { getEpgProgramsForChannel } from '../../../library/epgLookup/epgLookupKeys';
import type { EpgRecord } from '../../../library/epgTypes';
import type { LibraryChannel } from '../../../library/libraryTypes';

/**
 * The channel whose row gets the focus in a category that somebody has just chosen. In the guide it is the first one
 * with something on: people look for what runs now.
 */
export function resolveLiveCategoryFocusIntent({
  viewMode,
  channels,
  epg,
  nowMs,
}: {
  viewMode: 'list' | 'epg';
  channels: readonly LibraryChannel[];
  epg: EpgRecord;
  nowMs: number;
}): string | undefined {
  const isOn = (channel: LibraryChannel) =>
    findCurrentProgram(getEpgProgramsForChannel(epg, channel), nowMs) !== undefined;
  const running = viewMode === 'epg' ? channels.find(isOn) : undefined;
  return (running ?? channels[0])?.id;
}

import type { EpgProgram, EpgRecord } from '../epgTypes';
import { type EpgLookupChannel, getRelevantEpgKeysForChannels } from './epgLookupKeys';

/** Keeps the guide of the channels; without any lookup key to go by, everything. */
export function filterEpgByChannels(
  epg: EpgRecord,
  channels: Iterable<EpgLookupChannel>,
): { epg: EpgRecord; usedFilter: boolean; keptChannelCount: number; droppedChannelCount: number } {
  const relevant = getRelevantEpgKeysForChannels(channels);
  const channelKeys = Object.keys(epg);
  const kept = relevant.size > 0 ? channelKeys.filter((key) => relevant.has(key)) : channelKeys;
  const droppedChannelCount = channelKeys.length - kept.length;
  let filtered = epg;
  if (droppedChannelCount > 0) {
    filtered = Object.create(null) as EpgRecord;
    for (const key of kept) filtered[key] = epg[key]!;
  }
  return {
    epg: filtered,
    usedFilter: relevant.size > 0,
    keptChannelCount: kept.length,
    droppedChannelCount,
  };
}

function readTime(value: unknown): number {
  return typeof value === 'string' ? Date.parse(value) : Number(value ?? Number.NaN);
}

/** Keeps the programmes that touch the time from `nowMs - pastMs` to `nowMs + futureMs`. */
export function pruneEpgByTimeWindow(
  epg: EpgRecord,
  nowMs: number,
  pastMs: number,
  futureMs: number,
): { epg: EpgRecord; keptProgramCount: number; droppedProgramCount: number } {
  // Comparisons with a time that cannot be read are false, so such a programme goes.
  const isInWindow = ({ start, end }: EpgProgram) =>
    readTime(end) >= nowMs - pastMs && readTime(start) <= nowMs + futureMs;

  const pruned: EpgRecord = Object.create(null);
  let keptProgramCount = 0;
  let droppedProgramCount = 0;
  for (const [key, programs] of Object.entries(epg)) {
    const kept = programs.filter(isInWindow);
    keptProgramCount += kept.length;
    droppedProgramCount += programs.length - kept.length;
    if (kept.length > 0) pruned[key] = kept.length === programs.length ? programs : kept;
  }
  return { epg: droppedProgramCount > 0 ? pruned : epg, keptProgramCount, droppedProgramCount };
}

import { findCurrentAndNextPrograms } from '../epg/nowNext/currentProgram';
import type { CollectionItem } from '../library/collectionTypes';
import { normalizeDisplayText } from '../library/displayText/normalizeDisplayText';
import { getEpgLookupKeysForChannel } from '../library/epgLookup/epgLookupKeys';
import { getEpgProgramTimeBounds, resolveEpgDisplayNowMs } from '../library/epgTimeline/epgTimeBounds';
import { getQuantizedProgramProgressPercent } from '../library/epgTimeline/programState';
import type { EpgProgram, EpgRecord } from '../library/epgTypes';
import type { LibraryChannel } from '../library/libraryTypes';

type LiveItem = Pick<CollectionItem, 'type' | 'providerItemId' | 'libraryKey' | 'id'>;

/** At least one of the programmes is there. */
export interface FavoriteEpgInfo {
  currentProgram: EpgProgram | null;
  nextProgram: EpgProgram | null;
  currentTitle: string | null;
  nextTitle: string | null;
  /** Of the current programme. */
  progressPercent?: number;
}

/** The channel knows better where its programmes are; until it is found, the item's own keys have to do. */
export function getFavoriteEpgLookupKeys(favorite: LiveItem, channel?: LibraryChannel | null): string[] {
  const { providerItemId, libraryKey, id } = favorite;
  const own = [providerItemId, libraryKey, id].map((key) => key?.trim()).filter(Boolean);
  return [...new Set([...(channel ? getEpgLookupKeysForChannel(channel) : []), ...own])];
}

const titleOf = (program: EpgProgram | null): string | null =>
  typeof program?.title === 'string' ? normalizeDisplayText(program.title) : null;

/** What is on now and next on a live channel that people keep at hand. */
export function resolveFavoriteEpgInfo(options: {
  favorite: LiveItem;
  channel?: LibraryChannel | null;
  epg: EpgRecord;
  nowMs: number;
}): FavoriteEpgInfo | null {
  const { favorite, channel, epg, nowMs } = options;
  if (favorite.type !== 'live') return null;
  const programs = getFavoriteEpgLookupKeys(favorite, channel)
    .map((key) => epg[key])
    .find((list) => Array.isArray(list) && list.length > 0);
  if (!programs) return null;
  const shownMs = resolveEpgDisplayNowMs({ nowMs, bounds: getEpgProgramTimeBounds(programs) });
  const { currentProgram, nextProgram } = findCurrentAndNextPrograms(programs, shownMs);
  if (!currentProgram && !nextProgram) return null;
  return {
    currentProgram,
    nextProgram,
    currentTitle: titleOf(currentProgram),
    nextTitle: titleOf(nextProgram),
    progressPercent: currentProgram ? getQuantizedProgramProgressPercent(currentProgram, shownMs) : undefined,
  };
}

export function formatFavoriteEpgSubtitle(
  info: FavoriteEpgInfo | null | undefined,
  labels: { now: string; next: string; fallback: string },
): string {
  const parts = [
    info?.currentTitle && `${labels.now}: ${info.currentTitle}`,
    info?.nextTitle && `${labels.next}: ${info.nextTitle}`,
  ];
  return parts.filter(Boolean).join(' · ') || labels.fallback;
}

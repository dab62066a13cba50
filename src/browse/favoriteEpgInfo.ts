import { normalizeDisplayText } from '../core/displayText/normalizeDisplayText';
import type { CollectionItem } from '../library/collectionTypes';
import { getEpgLookupKeysForChannel } from '../library/epgLookup/epgLookupKeys';
import type { EpgProgram, EpgRecord } from '../library/epgTypes';
import type { LibraryChannel } from '../library/libraryTypes';
import { resolveShownPrograms, type ShownPrograms } from './resolveShownPrograms';

type LiveItem = Pick<CollectionItem, 'type' | 'providerItemId' | 'libraryKey' | 'id'>;

export interface FavoriteEpgInfo extends ShownPrograms {
  currentTitle: string | null;
  nextTitle: string | null;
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
  const shown = programs && resolveShownPrograms(programs, nowMs);
  if (!shown) return null;
  return { ...shown, currentTitle: titleOf(shown.currentProgram), nextTitle: titleOf(shown.nextProgram) };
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

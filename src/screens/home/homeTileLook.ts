/*
 * Turns a home tile into the texts, picture and progress it displays, without touching any state.
 * Movies and series are settled first from their own fields; favourites and watched entries then
 * share a picture setup and differ in title, subtitle and progress. For live content the subtitle
 * and the progress come from the programme that is on, for other watched entries from the provider
 * and the playback position.
 */
import { type FavoriteEpgInfo, formatFavoriteEpgSubtitle } from '../../browse/favoriteEpgInfo';
import { kindOfEntry, titleOfEntry } from '../../browse/watchedEntryTexts';
import type { TranslationKey } from '../../core/i18n/resources';
import type { RecentlyWatchedItem } from '../../library/collectionTypes';
import type { LibrarySection } from '../../library/libraryTypes';
import type { ContentFit, MaterialIconName } from '../../ui/ui';
import type { HomeTile } from './homeTiles';

export interface HomeTileLook {
  title: string;
  subtitle?: string;
  picture?: string;
  imageFit: ContentFit;
  /** In place of a missing picture. */
  iconName: MaterialIconName;
  /** From 0 to 1. */
  progress?: number;
  badge?: string;
}

const ICONS: Record<LibrarySection, MaterialIconName> = { live: 'tv', series: 'live-tv', vod: 'movie' };

/**
 * Position 30 of 120 gives 0.25, and 150 of 120 is cut to 1. A missing or zero duration gives 0
 * instead of a division by zero, and a share that is not finite also ends as 0.
 */
function watchedShare({ position = 0, duration = 0 }: RecentlyWatchedItem): number {
  const share = duration > 0 ? position / duration : 0;
  return Number.isFinite(share) ? Math.min(1, Math.max(0, share)) : 0;
}

/** What a tile shows. `program`: what is on, where that is known. */
export function getHomeTileLook(
  { kind, item }: HomeTile,
  t: (key: TranslationKey) => string,
  program: FavoriteEpgInfo | null = null,
): HomeTileLook {
  if (kind === 'movie' || kind === 'series') {
    return {
      title: item.name,
      subtitle: item.group,
      picture: item.cover,
      imageFit: 'contain',
      iconName: kind === 'movie' ? 'movie' : 'live-tv',
    };
  }
  const isLive = item.type === 'live';
  const common = {
    picture: item.icon,
    imageFit: isLive ? 'contain' : 'cover',
    iconName: ICONS[item.type],
  } as const;
  // The programme counts in percent and the tile from 0 to 1: 40 becomes 0.4, and no programme
  // gives 0.
  const programShare = (program?.progressPercent ?? 0) / 100;
  // Behind "Now Playing:" the tile would have no room for what is playing.
  const programOr = (fallback: string) =>
    program?.currentTitle ||
    formatFavoriteEpgSubtitle(program, { now: t('nowPlaying'), next: t('focusPreviewNext'), fallback });
  if (kind === 'recent') {
    const title = titleOfEntry(item);
    const kindLabel = kindOfEntry(item);
    // Checked before the live case below, so a catch-up entry shows how far it was watched and not
    // the progress of the current programme.
    if (kindLabel === 'player.catchup')
      return { ...common, title, subtitle: t(kindLabel), progress: watchedShare(item) };
    return {
      ...common,
      title,
      subtitle: isLive ? programOr(item.providerName || t('live')) : item.providerName || item.name,
      progress: isLive ? programShare : watchedShare(item),
    };
  }
  // The item type doubles as the translation key. The badge is also the last resort for the
  // subtitle when neither a programme nor a provider name is there.
  const badge = t(item.type);
  return {
    ...common,
    title: item.name,
    subtitle: programOr(item.providerName || badge),
    progress: programShare,
    badge,
  };
}

/*
 * Holds the fixed list of home tabs and turns it into translated items for one platform. The order
 * of the list is the order of the tabs.
 */
import type { TranslationKey } from '../../core/i18n/resources';
import type { HomeTabId } from '../../core/routeParams';
import type { MaterialIconName } from '../../ui/ui';

export interface HomeTabItem {
  id: HomeTabId;
  icon: MaterialIconName;
  /**
   * Already translated, so the list must be built again when the language changes.
   */
  label: string;
}

const TABS: readonly { id: HomeTabId; icon: MaterialIconName; labelKey: TranslationKey }[] = [
  { id: 'home', icon: 'home', labelKey: 'home' },
  { id: 'channels', icon: 'live-tv', labelKey: 'channels' },
  { id: 'epg', icon: 'calendar-today', labelKey: 'epgShort' },
  { id: 'movies', icon: 'movie', labelKey: 'movies' },
  { id: 'series', icon: 'video-library', labelKey: 'series' },
  { id: 'favorites', icon: 'favorite', labelKey: 'favorites' },
  { id: 'recent', icon: 'history', labelKey: 'recent' },
  { id: 'search', icon: 'search', labelKey: 'search' },
  { id: 'settings', icon: 'settings', labelKey: 'settings' },
];

/** On TV the guide is a view of the live tab. */
export function createHomeTabs(isTV: boolean, t: (key: TranslationKey) => string): HomeTabItem[] {
  // Filtering keeps the order and leaves the shared list untouched: nine tabs on a phone, eight on
  // TV.
  return TABS.filter(({ id }) => !isTV || id !== 'epg').map(({ id, icon, labelKey }) => ({
    id,
    icon,
    label: t(labelKey),
  }));
}

import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { isTV } from '../../core/device/runtimePlatform';
import type { HomeTabId } from '../../core/routeParams';
import { buildLibraryCategoryKey, getLibraryCategoryKey } from '../../library/customization/categoryKeys';
import { parseLibraryKey } from '../../library/keys/libraryKey';
import type { LibrarySection } from '../../library/libraryTypes';
import { useIPTVLibraryAccess } from '../../state';
import { resolveNearestTvFocusKey } from '../../tv/focus/resolveNearestTvFocusKey';
import { useNewest } from '../../tv/useNewest';
import { useIsFocused, useNavigation, useRoute } from '../../ui/ui';
import type { ProviderLibraryDataGroup } from '../libraryGroups';
import { useLibraryActionReturn } from '../useLibraryActionReturn';
import { type RowItem, type RowMenuTarget, targetOf } from './rowMenuTarget';

interface RowMenuOptions<Item extends RowItem> {
  tab: HomeTabId;
  section: LibrarySection;
  groups: readonly ProviderLibraryDataGroup[];
  items: readonly Item[];
  isActive: boolean;
  isLoadingCategories: boolean;
  /** The items are those of the selected category. */
  isLoaded: boolean;
  /** By it the tab's list finds an item again. */
  keyOf(item: Item): string;
  openDrawer(title?: string): void;
  closeDrawer(): void;
  /** After the order screen: on further pages, too. */
  findItem(key: string, index: number): void;
  /** After the menu: to the item, or to the one that is in its place by then. */
  comeBackTo(key: string, index: number): void;
  /** On the order screen people may have gone on to another item. */
  onOpen?(key: string): void;
}

/** What people were at when they left the tab for something else. */
type Place = { index: number } & ({ categoryTitle: string } | { key: string });

interface OpenMenu {
  target: RowMenuTarget;
  place: Place;
}

/** A long press leads to the order screen, and that to the menu of one of its rows. */
export function useRowMenu<Item extends RowItem>(options: RowMenuOptions<Item>) {
  const { tab, section, groups, items, isActive, isLoadingCategories, isLoaded, keyOf } = options;
  const navigation = useNavigation();
  const isOnTop = useIsFocused();
  const hasIntent = Boolean(useRoute().params?.libraryActionIntent);
  const { getChannelById, getMovieById, getSeriesById } = useIPTVLibraryAccess();
  const [menu, setMenu] = useState<OpenMenu | null>(null);
  const left = useRef<Place | null>(null);
  const scopedKeyOf = ({ providerId, categoryId }: ProviderLibraryDataGroup) =>
    buildLibraryCategoryKey(providerId, section, categoryId);

  const orderCategories = (categoryTitle: string) => {
    const index = groups.findIndex(({ title }) => title === categoryTitle);
    const group = groups[index];
    if (!group) return;
    left.current = { categoryTitle, index };
    options.closeDrawer();
    const scope = { kind: 'categories', providerId: group.providerId, section };
    navigation.navigate('LibrarySort', { scope, initialKey: scopedKeyOf(group) });
  };
  const orderItems = (item: Item, key = keyOf(item)) => {
    const { providerId, libraryKey } = item;
    const ownKey = getLibraryCategoryKey(section, item);
    const group = groups.find((each) => each.providerId === providerId && each.categoryKey === ownKey);
    const categoryId = item.categoryId ?? group?.categoryId;
    const place = { key, index: items.indexOf(item) };
    if (categoryId === undefined) {
      // The order screen cannot take it.
      if (section === 'live') setMenu({ target: targetOf(item), place });
      return;
    }
    left.current = place;
    const categoryKey = buildLibraryCategoryKey(providerId, section, categoryId);
    const scope = { kind: 'items', providerId, section, categoryKey };
    navigation.navigate('LibrarySort', { scope, initialKey: libraryKey });
  };

  // When the menu of a category that was hidden closes, the others have mostly been read again.
  const newest = useNewest(options);
  const openDrawerAt = (categoryTitle: string, triggerIndex: number) => {
    const orderedKeys = newest.current.groups.map(({ title }) => title);
    const nearest = resolveNearestTvFocusKey({ orderedKeys, triggerKey: categoryTitle, triggerIndex });
    newest.current.openDrawer(nearest ?? undefined);
  };
  const comeBack = useEffectEvent(() => {
    const place = left.current;
    left.current = null;
    if (!isTV || !place) return;
    if ('key' in place) options.findItem(place.key, place.index);
    else openDrawerAt(place.categoryTitle, place.index);
  });
  const isBack = isActive && isOnTop && !isLoadingCategories && isLoaded;
  useEffect(() => {
    // The menu of another row is on its way, and will lead to that.
    if (hasIntent) left.current = null;
    else if (isBack) comeBack();
  }, [hasIntent, isBack]);

  useLibraryActionReturn<OpenMenu>({
    tab,
    active: isActive,
    ready: !isLoadingCategories,
    async resolve(key, { scope }, { index, total }) {
      if (scope.kind === 'categories') {
        const at = groups.findIndex((each) => scopedKeyOf(each) === key);
        const group = groups[at];
        return (
          group && { target: { kind: 'category', group }, place: { categoryTitle: group.title, index: at } }
        );
      }
      const parts = scope.kind === 'items' && scope.section === section ? parseLibraryKey(key) : null;
      if (scope.kind !== 'items' || parts?.providerId !== scope.providerId) return null;
      const find = { live: getChannelById, vod: getMovieById, series: getSeriesById }[section];
      const at = items.findIndex(({ libraryKey }) => libraryKey === key);
      const item = (items[at] ?? (await find(parts.itemId, parts.providerId))) as Item | null;
      if (item?.libraryKey !== key) return null;
      return {
        target: targetOf(item, { index, total }),
        place: { key: keyOf(item), index: at < 0 ? index : at },
      };
    },
    open(found) {
      options.closeDrawer();
      if (isTV && 'key' in found.place) options.onOpen?.(found.place.key);
      setMenu(found);
    },
  });

  const close = ({ restoreFocus = true } = {}) => {
    setMenu(null);
    if (!isTV || !restoreFocus || !menu) return;
    const { place } = menu;
    if ('key' in place) options.comeBackTo(place.key, place.index);
    else openDrawerAt(place.categoryTitle, place.index);
  };
  return { target: menu?.target ?? null, close, orderCategories, orderItems };
}

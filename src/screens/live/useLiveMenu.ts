/*
 * Takes a long press on a category or channel to the order screen and brings people back from it.
 * orderReturn holds where they left and is used up once: by comeBack, which reopens the drawer or
 * returns the focus on TV, or by a menu asked for on the order screen, which opens here instead.
 * Closing that menu finds the way back from the menu's own target.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import type { ProviderLibraryDataGroup } from '../../browse/libraryGroups';
import { useLibraryActionReturn } from '../../browse/useLibraryActionReturn';
import { isTV } from '../../core/device/runtimePlatform';
import { buildLibraryCategoryKey, getLibraryCategoryKey } from '../../library/customization/categoryKeys';
import { parseLibraryKey } from '../../library/keys/libraryKey';
import { useIPTVLibraryAccess } from '../../state';
import { useIsFocused, useNavigation, useRoute } from '../../ui/ui';
import type { LiveChannel } from './LiveChannelList';
import type { LiveFocus } from './LiveFocus';
import type { LiveActionMenuTarget } from './liveActions';
import type { LiveChannelController } from './useLiveChannelController';

interface LiveMenuOptions {
  controller: LiveChannelController;
  focus: LiveFocus;
  isActive: boolean;
  isReady: boolean;
  openDrawer(title?: string): void;
  closeDrawer(): void;
}

/** What people were at when they left for the order screen. */
type OrderReturn = { title: string } | { channelId: string; index: number };

/**
 * The order screen gets this key as initialKey, and resolve compares against it, so both must
 * build it the same way.
 */
const scopedKeyOf = ({ providerId, categoryId }: ProviderLibraryDataGroup) =>
  buildLibraryCategoryKey(providerId, 'live', categoryId);

/** A long press leads to the order screen, and that to the menu of one of its rows. */
export function useLiveMenu(options: LiveMenuOptions) {
  const { controller, focus, isActive, isReady } = options;
  const { groups, selectedItems, itemsMatchSelectedGroup } = controller;
  const navigation = useNavigation();
  const isOnTop = useIsFocused();
  const hasIntent = Boolean(useRoute().params?.libraryActionIntent);
  const { getChannelById } = useIPTVLibraryAccess();
  const [target, open] = useState<LiveActionMenuTarget | null>(null);
  const orderReturn = useRef<OrderReturn | null>(null);

  const openLiveCategoryActions = (title: string) => {
    const group = groups.find((each) => each.title === title);
    if (!group) return;
    orderReturn.current = { title };
    options.closeDrawer();
    const scope = { kind: 'categories', providerId: group.providerId, section: 'live' };
    navigation.navigate('LibrarySort', { scope, initialKey: scopedKeyOf(group) });
  };
  const openLiveChannelActions = (channel: LiveChannel) => {
    const { id, providerId } = channel;
    const key = getLibraryCategoryKey('live', channel);
    const group = groups.find((each) => each.providerId === providerId && each.categoryKey === key);
    // The channel's own category id comes first, then that of its group. With neither there is no
    // list to order, so the menu opens here at once and has no place.
    const categoryId = channel.categoryId ?? group?.categoryId;
    if (categoryId === undefined) return open({ kind: 'channel', channel });
    orderReturn.current = { channelId: id, index: selectedItems.indexOf(channel) };
    const categoryKey = buildLibraryCategoryKey(providerId, 'live', categoryId);
    const scope = { kind: 'items', providerId, section: 'live', categoryKey };
    navigation.navigate('LibrarySort', { scope, initialKey: id });
  };

  // The place is emptied before the checks, so one departure leads to at most one return. On the
  // first run it is null and nothing moves.
  const comeBack = useEffectEvent(() => {
    const place = orderReturn.current;
    orderReturn.current = null;
    if (!isTV || !place) return;
    if ('title' in place) options.openDrawer(place.title);
    else focus.returnToChannel(place.channelId, place.index);
  });
  // A row can take the focus only once the list is ready and shows the chosen category. A pending
  // intent holds the return back, since it leads to a menu.
  const isBack = isActive && isOnTop && isReady && itemsMatchSelectedGroup && !hasIntent;
  useEffect(() => {
    if (isBack) comeBack();
  }, [isBack]);

  useLibraryActionReturn<LiveActionMenuTarget>({
    tab: 'channels',
    active: isActive,
    ready: isReady,
    async resolve(key, { scope }, { index, total }) {
      if (scope.kind === 'categories') {
        const group = groups.find((each) => scopedKeyOf(each) === key);
        return group && { kind: 'category', group };
      }
      const parts = scope.kind === 'items' && scope.section === 'live' ? parseLibraryKey(key) : null;
      if (scope.kind !== 'items' || parts?.providerId !== scope.providerId) return null;
      // The channel may not be among the loaded rows, so it is then fetched by its id. Its key
      // must still equal the one asked for, or the result is null.
      const loaded = selectedItems.find(({ libraryKey }) => libraryKey === key);
      const channel = loaded ?? (await getChannelById(parts.itemId, parts.providerId));
      if (channel?.libraryKey !== key) return null;
      return { kind: 'channel', channel: channel as LiveChannel, place: { index, total } };
    },
    open(found) {
      // Otherwise comeBack would move the focus or open the drawer behind the menu as soon as the
      // intent is gone.
      orderReturn.current = null;
      options.closeDrawer();
      open(found);
    },
  });

  const close = ({ restoreFocus = true } = {}) => {
    open(null);
    // target is still the value of this drawing, so it can be read after open(null).
    if (!isTV || !restoreFocus || !target) return;
    if (target.kind === 'category') return options.openDrawer(target.group.title);
    const { channel, place } = target;
    const index = selectedItems.findIndex(({ id }) => id === channel.id);
    // A channel that is not loaded falls back to its index on the order screen, say 40; a menu
    // opened without a place gives 0.
    focus.returnToChannel(channel.id, index >= 0 ? index : (place?.index ?? 0));
  };
  return { target, open, close, openLiveCategoryActions, openLiveChannelActions };
}

/*
 * Runs the trip from a poster or category to the order screen and back, and holds the target of
 * the menu that may open on return. Leaving notes the place in a ref and navigates to LibrarySort.
 * Coming back takes one of two ways: without an action intent in the route, focus goes back to the
 * noted place; with one, its key is resolved to a category or title and the menu opens for that.
 * Closing the menu puts the focus back by the target's own place.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import type { ProviderLibraryDataGroup } from '../../browse/libraryGroups';
import { useLibraryActionReturn } from '../../browse/useLibraryActionReturn';
import { isTV } from '../../core/device/runtimePlatform';
import { buildLibraryCategoryKey, getLibraryCategoryKey } from '../../library/customization/categoryKeys';
import { parseLibraryKey } from '../../library/keys/libraryKey';
import { useIPTVLibraryAccess } from '../../state';
import { resolveNearestTvFocusKey } from '../../tv/focusOwner/resolveNearestTvFocusKey';
import type { TvFocusKey } from '../../tv/grid/tvFocusKeys';
import { useIsFocused, useNavigation, useRoute } from '../../ui/ui';
import type { PosterMenuTarget } from './posterActions';
import { type PosterEntry, posterKeyOf } from './posterEntries';
import { POSTER_KINDS, type PosterKind } from './posterKinds';

interface PosterMenuOptions {
  kind: PosterKind;
  groups: readonly ProviderLibraryDataGroup[];
  entries: readonly PosterEntry[];
  isActive: boolean;
  isLoadingCategories: boolean;
  /** The entries are those of the selected category. */
  isLoaded: boolean;
  openDrawer(title?: string): void;
  closeDrawer(): void;
  /** On further pages, too, unless the one in its place may have the focus instead. */
  focusTitle(key: TvFocusKey, index?: number): void;
}

/** What people were at when they left for the order screen. */
type Left = { categoryTitle: string; index: number } | { key: TvFocusKey };

/** A long press leads to the order screen, and that to the menu of one of its rows. */
export function usePosterMenu(options: PosterMenuOptions) {
  const { kind, groups, entries, isActive, isLoadingCategories, isLoaded } = options;
  const { tab, section } = POSTER_KINDS[kind];
  const navigation = useNavigation();
  const isOnTop = useIsFocused();
  const hasIntent = Boolean(useRoute().params?.libraryActionIntent);
  const { getMovieById, getSeriesById } = useIPTVLibraryAccess();
  const [target, setTarget] = useState<PosterMenuTarget | null>(null);
  // A ref, because noting the place must not cause a render; it is used up by the first return.
  const left = useRef<Left | null>(null);
  // Names a category together with its provider and section, which is the form that the order
  // screen gets and that resolve compares with.
  const scopedKeyOf = ({ providerId, categoryId }: ProviderLibraryDataGroup) =>
    buildLibraryCategoryKey(providerId, section, categoryId);

  const openDrawerAt = (categoryTitle: string, index: number) => {
    const titles = groups.map(({ title }) => title);
    // The category may be gone from the groups by now, so its old index goes along with its title.
    // With no match at all, the drawer opens without a title.
    const nearest = resolveNearestTvFocusKey({
      orderedKeys: titles,
      triggerKey: categoryTitle,
      triggerIndex: index,
    });
    options.openDrawer(nearest ?? undefined);
  };

  const orderCategories = (categoryTitle: string) => {
    // For an unknown title the index is -1, the group is undefined, and nothing happens.
    const index = groups.findIndex(({ title }) => title === categoryTitle);
    const group = groups[index];
    if (!group) return;
    left.current = { categoryTitle, index };
    options.closeDrawer();
    const scope = { kind: 'categories', providerId: group.providerId, section };
    navigation.navigate('LibrarySort', { scope, initialKey: scopedKeyOf(group) });
  };
  const orderTitles = ({ key, title }: PosterEntry) => {
    const { providerId, libraryKey } = title;
    const categoryKey = getLibraryCategoryKey(section, title);
    // Both provider and category key have to match, as groups of several providers may stand side
    // by side.
    const group = groups.find((each) => each.providerId === providerId && each.categoryKey === categoryKey);
    // The title's own category id comes first, the group's only fills in. With neither, no scope
    // can be named and the press does nothing.
    const categoryId = title.categoryId ?? group?.categoryId;
    if (categoryId === undefined) return;
    left.current = { key };
    const scope = {
      kind: 'items',
      providerId,
      section,
      categoryKey: buildLibraryCategoryKey(providerId, section, categoryId),
    };
    navigation.navigate('LibrarySort', { scope, initialKey: libraryKey });
  };

  // An effect event sees the entries, groups and callbacks of the latest render, though the effect
  // below runs only when isBack changes.
  const comeBack = useEffectEvent(() => {
    const place = left.current;
    // Cleared before the checks, so that a place is never returned to twice.
    left.current = null;
    if (!isTV || !place) return;
    if ('key' in place) options.focusTitle(place.key);
    else openDrawerAt(place.categoryTitle, place.index);
  });
  // Turns false while the order screen is on top, and true again only once categories and entries
  // are there to be focused. A pending intent holds it back, since the menu then decides about the
  // focus.
  const isBack = isActive && isOnTop && !isLoadingCategories && isLoaded && !hasIntent;
  useEffect(() => {
    if (isBack) comeBack();
  }, [isBack]);

  useLibraryActionReturn<PosterMenuTarget>({
    tab,
    active: isActive,
    ready: !isLoadingCategories,
    async resolve(key, { scope }, { index, total }) {
      if (scope.kind === 'categories') {
        const at = groups.findIndex((each) => scopedKeyOf(each) === key);
        const group = groups[at];
        return group && { kind: 'category', group, place: { index: at, total: groups.length } };
      }
      // A key from another section is not parsed, and without parts the provider check below fails
      // too, so the answer is null.
      const parts = scope.kind === 'items' && scope.section === section ? parseLibraryKey(key) : null;
      if (scope.kind !== 'items' || parts?.providerId !== scope.providerId) return null;
      const find = kind === 'movie' ? getMovieById : getSeriesById;
      // A title on a page that is not loaded yet is missing from the entries and has to be looked
      // up by its id.
      const loaded = entries.find(({ title }) => title.libraryKey === key)?.title;
      const title = loaded ?? (await find(parts.itemId, parts.providerId));
      // The lookup goes by item and provider only, so the full key is compared once more before
      // the menu opens for it.
      return title?.libraryKey === key ? { kind: 'title', title, place: { index, total } } : null;
    },
    open(found) {
      // The noted place is dropped; otherwise it would pull the focus away from the menu's title
      // once the intent is gone.
      left.current = null;
      options.closeDrawer();
      // On the order screen people may have gone on to another title.
      const entry = found.kind === 'title' && entries.find(({ title }) => title.id === found.title.id);
      if (isTV && entry) options.focusTitle(entry.key);
      setTarget(found);
    },
  });

  const close = ({ restoreFocus = true } = {}) => {
    // The target read below is still the one of this render, so the place to go back to outlives
    // the reset.
    setTarget(null);
    if (!isTV || !restoreFocus || !target) return;
    const { index } = target.place;
    if (target.kind === 'category') openDrawerAt(target.group.title, index);
    else options.focusTitle(posterKeyOf(target.title), index);
  };
  return { target, close, orderCategories, orderTitles };
}

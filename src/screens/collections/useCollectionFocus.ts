import { type RefObject, useCallback, useEffect, useEffectEvent, useReducer, useRef } from 'react';
import { isTV } from '../../core/device/runtimePlatform';
import type { HomeRouteParams, HomeTabId } from '../../core/routeParams';
import { clock } from '../../native/clock';
import { resolveNearestTvFocusKey } from '../../tv/focusOwner/resolveNearestTvFocusKey';
import type { TvFocusKey } from '../../tv/grid/tvFocusKeys';
import { useTvPosterGridFocus } from '../../tv/grid/useTvPosterGridFocus';
import type { TvEmptySceneHandle } from '../../tv/scenes/TvEmptyScene';
import { type FixedListElement, isFocusNowhere, useNavigation, useRoute } from '../../ui/ui';

export interface CollectionFocusOptions {
  /** Also names the tab in the focus memory. */
  tab: HomeTabId;
  itemKeys: readonly TvFocusKey[];
  isActive: boolean;
  /** Nothing lies over the tab. */
  isFree: boolean;
  /** The grid knows its size. */
  isMeasured: boolean;
  numColumns: number;
  emptyScene: RefObject<TvEmptySceneHandle | null>;
  /** The row that has the focus is always the first in view. */
  hasRowOnTop: boolean;
  /** The item whose menu is open. */
  menuKey: TvFocusKey | undefined;
}

/** With an index, whatever stands there counts once the item has gone; else the item that had the focus last. */
interface Place {
  key?: TvFocusKey;
  index?: number;
}

const EMPTY_SCENE_ATTEMPTS_MS = [0, 80, 180, 320];

/** The remote among favourites or watched items: the way in, and back from wherever it led. */
export function useCollectionFocus(options: CollectionFocusOptions) {
  const { tab, itemKeys, isActive, isFree, isMeasured, numColumns, emptyScene, menuKey, hasRowOnTop } =
    options;
  const navigation = useNavigation();
  const { returnContentKey, focusChannelId }: HomeRouteParams = useRoute().params ?? {};
  const listRef = useRef<FixedListElement>(null);
  const isReady = isTV && isFree && isMeasured;
  const { grid, previewKey, requestFocus, getTileProps, getEntry, leaveGrid } = useTvPosterGridFocus({
    enabled: isReady,
    isReady,
    itemKeys,
    listRef,
    numColumns,
    diagnosticSurface: `${tab}-grid`,
    screenId: tab,
    hasPreview: isTV,
  });

  /** Stands until something takes the focus: the list may change meanwhile, and the home screen ask again. */
  const wanted = useRef<Place | null>(null);
  const latest = useRef<Place>({});
  const [returns, countReturn] = useReducer((count: number) => count + 1, 0);
  const isThere = () => grid.hasFocus() && !isFocusNowhere();
  const focusPlace = (place: Place): boolean => {
    if (!isTV || itemKeys.length === 0) return false;
    const { key, index } = place;
    const nearest =
      index === undefined
        ? key
        : resolveNearestTvFocusKey({ orderedKeys: itemKeys, triggerKey: key, triggerIndex: index });
    wanted.current = place;
    if (isThere() && nearest === latest.current.key) wanted.current = null;
    else requestFocus(nearest);
    return true;
  };

  const serve = useEffectEvent(() => {
    if (wanted.current) focusPlace(wanted.current);
    // A change from elsewhere has taken away what had the focus.
    else if (grid.hasFocus() && isFocusNowhere()) focusPlace(latest.current);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: the list has changed
  useEffect(() => {
    if (isReady) serve();
  }, [isReady, itemKeys, numColumns, returns]);

  const rememberMenu = useEffectEvent((key: TvFocusKey) => {
    wanted.current = { key, index: itemKeys.indexOf(key) };
  });
  useEffect(() => {
    if (menuKey) rememberMenu(menuKey);
  }, [menuKey]);

  const isEmpty = itemKeys.length === 0;
  const hasBegun = useRef(false);
  const begin = useEffectEvent(() => {
    const isReturn = Boolean(returnContentKey || focusChannelId);
    if (isReturn || !hasBegun.current) focusPlace({ key: returnContentKey });
    hasBegun.current = true;
    // Taken over for good: otherwise the next visit to the tab would end here again.
    if (isReturn) navigation.setParams({ returnContentKey: undefined, focusChannelId: undefined });
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: each return from the player begins anew
  useEffect(() => {
    if (isActive && !isEmpty) begin();
  }, [isActive, isEmpty, returnContentKey, focusChannelId]);
  useEffect(() => {
    if (!isTV || !isFree || !isEmpty) return;
    const timers = EMPTY_SCENE_ATTEMPTS_MS.map((delay) =>
      clock.setTimer(() => emptyScene.current?.focusAction(), delay),
    );
    return () => {
      for (const stop of timers) stop();
    };
  }, [isFree, isEmpty, emptyScene]);

  return {
    listRef,
    previewKey,
    getEntry,
    /** The press may lead to another screen, and the item stand elsewhere when people come back. */
    returnTo(key: TvFocusKey) {
      wanted.current = { key, index: itemKeys.indexOf(key) };
    },
    /** To the item that had the focus last, as soon as the list is drawn in its new order. */
    returnToItem() {
      if (!latest.current.key) return;
      wanted.current = { key: latest.current.key };
      countReturn();
    },
    /** The home screen asks for it. False: there is nothing to focus. */
    focusContent: (): boolean =>
      !isEmpty && (!isTV || isThere() || focusPlace(wanted.current ?? { key: returnContentKey })),
    /** For the controls above the grid. */
    leaveGrid: useCallback(() => {
      wanted.current = null;
      leaveGrid();
    }, [leaveGrid]),
    getTileProps: useCallback(
      (key: TvFocusKey, index: number) => {
        const tile = getTileProps(key, index);
        const onFocus = () => {
          latest.current = { key, index };
          wanted.current = null;
          tile.onFocus();
          if (hasRowOnTop) listRef.current?.scrollToIndex({ index, animated: false });
        };
        return { ...tile, onFocus };
      },
      [getTileProps, hasRowOnTop],
    ),
  };
}

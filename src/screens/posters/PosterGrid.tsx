/*
 * Draws the loaded posters of one category as a grid of pressable tiles. PosterTab supplies the
 * entries, the focus functions and the layout; this component adds the spacing, the provider scope
 * and the room that the mini player takes, and hands everything to TvCatalogGrid. Tiles are made
 * by a memoised renderItem, while presses reach the parent through a ref, so new handlers alone do
 * not change renderItem.
 */
import { type Ref, useCallback } from 'react';
import { isTV } from '../../core/device/runtimePlatform';
import { useIPTVProfiles } from '../../state';
import { useMiniPlayerFocusTarget } from '../../state/playback/miniPlayerFocusTarget';
import { useMiniPlayerReach } from '../../state/playback/useMiniPlayerReach';
import { TvCatalogGrid } from '../../tv/lists/TvCatalogGrid';
import type { TvFocusKey } from '../../tv/lists/tvFocusKeys';
import type { useTvPosterGridFocus } from '../../tv/lists/useTvPosterGridFocus';
import { useTvPlatformMetrics } from '../../tv/tokens/useTvPlatformMetrics';
import { useNewest } from '../../tv/useNewest';
import type { FixedListElement } from '../../ui/ui';
import { PosterTile } from './PosterTile';
import type { PosterEntry } from './posterEntries';
import type { PosterGridLayout } from './posterGridLayout';
import type { PosterKind } from './posterKinds';

interface PosterGridProps {
  kind: PosterKind;
  categoryKey: string;
  entries: readonly PosterEntry[];
  size: { width: number; height: number };
  layout: PosterGridLayout;
  selectedKey: TvFocusKey | null;
  /**
   * Both types are taken from the focus hook, so a change of its signatures carries over to here.
   */
  getTileProps: ReturnType<typeof useTvPosterGridFocus>['getTileProps'];
  getEntry: ReturnType<typeof useTvPosterGridFocus>['getEntry'];
  seasonCountOf(entry: PosterEntry): number;
  hasMore: boolean;
  loadMore(): void;
  listRef: Ref<FixedListElement>;
  onPress(entry: PosterEntry): void;
  onLongPress(entry: PosterEntry): void;
}

const keyOf = ({ key }: PosterEntry) => key;

/** The posters of one category. Only a change of what tiles show draws them again, not each press of a key. */
export function PosterGrid(props: PosterGridProps) {
  const { kind, size, layout, selectedKey, getTileProps, seasonCountOf, onPress, onLongPress } = props;
  const metrics = useTvPlatformMetrics();
  const { isAllProvidersScope } = useIPTVProfiles();
  const isMiniPlayerShown = useMiniPlayerFocusTarget() !== null;
  const coveredBelow = useMiniPlayerReach();
  // PosterTab makes new press handlers at each render. Read through this ref, the latest ones are
  // called without being dependencies of renderItem, which relies on useNewest returning the same
  // ref every time.
  const newest = useNewest({ onPress, onLongPress });
  const { tile } = layout;
  // A tile shows a new selection, season count or provider badge only if something in the
  // dependency list changes; seasonCountOf therefore has to be a new function when its counts
  // change. Later props win over the two spreads.
  const renderItem = useCallback(
    ({ item: entry }: { item: PosterEntry }) => (
      <PosterTile
        {...getTileProps(entry.key)}
        {...tile}
        kind={kind}
        onLongPress={() => newest.current.onLongPress(entry)}
        onPress={() => newest.current.onPress(entry)}
        seasonCount={seasonCountOf(entry)}
        selected={entry.key === selectedKey}
        showProviderBadge={isAllProvidersScope}
        title={entry.title}
      />
    ),
    [getTileProps, tile, kind, seasonCountOf, selectedKey, isAllProvidersScope],
  );
  return (
    <TvCatalogGrid
      categoryKey={props.categoryKey}
      columnGap={metrics.tile.gridGap}
      contentPadding={metrics.layout.contentGutter}
      coveredBelow={coveredBelow}
      contentPaddingBottom={metrics.layout.sectionGap}
      data={props.entries}
      drawDistance={layout.drawDistance}
      estimatedListSize={size}
      getEntry={props.getEntry}
      hasMore={props.hasMore}
      isMiniPlayerShown={isMiniPlayerShown}
      isOpenAbove={isTV}
      itemSize={layout.rowPitch}
      keyExtractor={keyOf}
      listRef={props.listRef}
      loadMore={props.loadMore}
      numColumns={layout.numColumns}
      renderItem={renderItem}
    />
  );
}

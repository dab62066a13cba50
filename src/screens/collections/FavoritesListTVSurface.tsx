import { useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { LibraryActionMenu } from '../../browse/LibraryActionMenu';
import { LivePrograms } from '../../browse/LivePrograms';
import type { HomeTabSurfaceProps } from '../../browse/tabSurface';
import { useLibraryActionReturn } from '../../browse/useLibraryActionReturn';
import type { FavoriteItem } from '../../library/collectionTypes';
import { clock } from '../../native/clock';
import { useIPTVCollections, useIPTVCustomizationState } from '../../state';
import { useTvPlatformMetrics } from '../../tv/tokens/useTvPlatformMetrics';
import { useNavigation } from '../../ui/ui';
import { CollectionTab } from './CollectionTab';
import { FavoritePreview } from './FavoritePreview';
import { FavoritesHeader } from './FavoritesHeader';
import { FavoriteTileTV } from './FavoriteTileTV';
import { sortFavorites } from './favoriteOrders';
import { useEntryPlayback } from './useEntryPlayback';
import { useFavoriteSortMode } from './useFavoriteSortMode';

/** The channels, films and series that people keep at hand. */
export function FavoritesListTVSurface(props: HomeTabSurfaceProps) {
  const { t } = useTranslation();
  const navigation = useNavigation();
  const { favorites, recentlyWatched, removeFavorite, addRecentlyWatched } = useIPTVCollections();
  const { favoriteOrder } = useIPTVCustomizationState().libraryCustomization;
  const [sortMode, setSortMode] = useFavoriteSortMode(favoriteOrder !== undefined);
  const items = useMemo(
    () => sortFavorites(favorites, sortMode, { favoriteOrder, recentlyWatched }),
    [favorites, sortMode, favoriteOrder, recentlyWatched],
  );
  const tiles = useMemo(() => items.map((item) => ({ key: item.libraryKey, item })), [items]);
  const { pressFavorite } = useEntryPlayback('favorites', props.isActive);
  const [menuItem, setMenuItem] = useState<FavoriteItem | null>(null);
  useLibraryActionReturn<FavoriteItem>({
    tab: 'favorites',
    active: props.isActive,
    ready: true,
    resolve: (key) => items.find(({ libraryKey }) => libraryKey === key),
    open: setMenuItem,
  });

  const press = (item: FavoriteItem) => {
    const { categoryId: _, addedAt: __, ...watched } = item;
    const extension = item.type === 'live' ? 'm3u8' : 'mp4';
    // Whatever fails here has been told by then, or there is nothing to play.
    pressFavorite(item, item.libraryKey)
      .then(async (hasLed) => {
        if (hasLed) await addRecentlyWatched({ ...watched, extension, lastWatchedAt: clock.now() });
      })
      .catch(() => {});
  };
  const openOrder = ({ libraryKey }: FavoriteItem) =>
    navigation.navigate('LibrarySort', { scope: { kind: 'favorites' }, initialKey: libraryKey });

  const {
    posterWidth: width,
    posterHeight: height,
    posterImageHeight: imageHeight,
  } = useTvPlatformMetrics().tile;
  const tileSize = useMemo(() => ({ width, height, imageHeight }), [width, height, imageHeight]);
  return (
    <LivePrograms tiles={tiles}>
      <CollectionTab
        {...props}
        emptyScene={{
          icon: 'favorite-border',
          title: t('favorites.emptyTitle'),
          message: t('favorites.emptyHint'),
        }}
        items={items}
        menuItem={menuItem}
        onCloseMenu={() => setMenuItem(null)}
        onLongPress={openOrder}
        onPress={press}
        renderHeader={({ described, returnToItem }) => (
          <FavoritesHeader
            described={described}
            onOpenOrder={() => {
              const first = described ?? items[0];
              if (first) openOrder(first);
              returnToItem();
            }}
            onSort={(mode) => {
              setSortMode(mode);
              returnToItem();
            }}
            sortMode={sortMode}
          />
        )}
        renderPreview={(described) => <FavoritePreview favorite={described} />}
        tab="favorites"
        Tile={FavoriteTileTV}
        tileSize={tileSize}
      />
      {menuItem && (
        <LibraryActionMenu
          actions={[
            {
              key: 'remove',
              label: t('libraryActions.removeFavorite'),
              icon: 'favorite',
              destructive: true,
              onPress: () => removeFavorite(menuItem.libraryKey),
            },
          ]}
          onClose={() => setMenuItem(null)}
          subtitle={t('favorites')}
          title={menuItem.name}
        />
      )}
    </LivePrograms>
  );
}

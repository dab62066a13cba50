import { useTranslation } from 'react-i18next';
import { formatFavoriteEpgSubtitle } from '../../browse/favoriteEpgInfo';
import { useLiveProgram } from '../../browse/LivePrograms';
import { useTheme } from '../../core/theme/ThemeProvider';
import type { FavoriteItem } from '../../library/collectionTypes';
import { TvListTile } from '../../tv/tiles/TvListTile';
import type { CollectionTileProps } from './CollectionTab';
import { getCollectionTileLook } from './collectionTileLook';

export function FavoriteTileTV({ item, ...tile }: CollectionTileProps<FavoriteItem>) {
  const { t } = useTranslation();
  const { accent } = useTheme();
  const program = useLiveProgram(item.libraryKey);
  const type = t(item.type);
  const isLive = item.type === 'live';
  const labels = { now: t('nowPlaying'), next: t('focusPreviewNext'), fallback: item.providerName || type };
  return (
    <TvListTile
      {...tile}
      {...getCollectionTileLook(item)}
      accessibilityLabel={`${type}: ${item.name}`}
      progress={program?.progressPercent}
      statusBadge={{ iconName: 'favorite', color: accent }}
      subtitle={isLive ? formatFavoriteEpgSubtitle(program, labels) : type}
      title={item.name}
    />
  );
}

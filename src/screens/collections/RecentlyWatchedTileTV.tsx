import { useTranslation } from 'react-i18next';
import { titleOfEntry } from '../../browse/watchedEntryTexts';
import type { ShownWatchedItem } from '../../library/collectionTypes';
import { clock } from '../../native/clock';
import { TvListTile } from '../../tv/tiles/TvListTile';
import type { CollectionTileProps } from './CollectionTab';
import { getCollectionTileLook } from './collectionTileLook';
import { describeEntry, formatTimeAgo, progressOfEntry } from './watchedEntryLook';

export function RecentlyWatchedTileTV({ item, ...tile }: CollectionTileProps<ShownWatchedItem>) {
  const { t, i18n } = useTranslation();
  const title = titleOfEntry(item);
  const timeAgo = formatTimeAgo(item.lastWatchedAt, clock.now(), i18n.language || 'en');
  const subtitle = describeEntry(item, timeAgo, t);
  return (
    <TvListTile
      {...tile}
      {...getCollectionTileLook(item)}
      accessibilityLabel={`${subtitle}: ${title}`}
      progress={progressOfEntry(item)}
      subtitle={subtitle}
      title={title}
    />
  );
}

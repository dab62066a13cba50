import { useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { HomeTabSurfaceProps } from '../../browse/tabSurface';
import { kindOfEntry, titleOfEntry } from '../../browse/watchedEntryTexts';
import type { ShownWatchedItem } from '../../library/collectionTypes';
import { clock } from '../../native/clock';
import { useIPTVCollections } from '../../state';
import { useTvPlatformMetrics } from '../../tv/tokens/useTvPlatformMetrics';
import { showAlert } from '../../ui/ui';
import { CollectionHeader, HeaderButton } from './CollectionHeader';
import { CollectionTab } from './CollectionTab';
import { RecentlyWatchedTileTV } from './RecentlyWatchedTileTV';
import { RecentMenu } from './RecentMenu';
import { RecentPreview } from './RecentPreview';
import { useEntryPlayback } from './useEntryPlayback';

/** What people have watched, newest first, to go on with at one press. */
export function RecentlyWatchedListTVSurface(props: HomeTabSurfaceProps) {
  const { t } = useTranslation();
  const { recentlyWatched, addRecentlyWatched, clearRecentlyWatched } = useIPTVCollections();
  const { pressRecent } = useEntryPlayback('recent', props.isActive);
  const [menuItem, setMenuItem] = useState<ShownWatchedItem | null>(null);
  const closeMenu = () => setMenuItem(null);

  const press = (entry: ShownWatchedItem) => {
    // Whatever fails here has been told by then, or there is nothing to play.
    addRecentlyWatched({ ...entry, lastWatchedAt: clock.now() }).catch(() => {});
    pressRecent(entry, entry.libraryKey).catch(() => {});
  };
  const askToClear = () =>
    showAlert(
      t('history.clearTitle'),
      t('history.clearConfirm'),
      [
        { text: t('cancel'), style: 'cancel' },
        {
          text: t('delete'),
          style: 'destructive',
          onPress: () => void clearRecentlyWatched().catch(() => {}),
        },
      ],
      { cancelable: true },
    );

  const {
    recentWidth: width,
    recentHeight: height,
    recentImageHeight: imageHeight,
  } = useTvPlatformMetrics().tile;
  const tileSize = useMemo(() => ({ width, height, imageHeight }), [width, height, imageHeight]);
  return (
    <>
      <CollectionTab
        {...props}
        emptyScene={{ icon: 'history', title: t('noHistory'), message: t('historyHint') }}
        items={recentlyWatched}
        menuItem={menuItem}
        onCloseMenu={closeMenu}
        onLongPress={setMenuItem}
        onPress={press}
        renderHeader={({ described }) => (
          <CollectionHeader
            subtitle={
              described ? `${t(kindOfEntry(described))} - ${titleOfEntry(described)}` : t('historyHint')
            }
            title={t('recent')}
          >
            <HeaderButton
              accessibilityLabel={t('history.clearAllA11y')}
              icon="delete-sweep"
              label={t('clearList')}
              onPress={askToClear}
            />
          </CollectionHeader>
        )}
        renderPreview={(described) => <RecentPreview entry={described} />}
        tab="recent"
        Tile={RecentlyWatchedTileTV}
        tileSize={tileSize}
      />
      {menuItem && <RecentMenu entry={menuItem} onClose={closeMenu} />}
    </>
  );
}

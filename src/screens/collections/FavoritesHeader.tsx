import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { isTV } from '../../core/device/runtimePlatform';
import { spacing } from '../../core/theme/designTokens';
import type { FavoriteItem } from '../../library/collectionTypes';
import { ScrollView, StyleSheet, TVFocusGuideView, type TvElement } from '../../ui/ui';
import { CollectionHeader, HeaderButton } from './CollectionHeader';
import { FAVORITE_SORT_LABELS, type FavoriteSortMode } from './favoriteOrders';

interface FavoritesHeaderProps {
  described?: FavoriteItem;
  sortMode: FavoriteSortMode;
  onSort(mode: FavoriteSortMode): void;
  onOpenOrder(): void;
}

const MODES = Object.keys(FAVORITE_SORT_LABELS) as FavoriteSortMode[];

export function FavoritesHeader(props: FavoritesHeaderProps) {
  const { described, sortMode, onSort, onOpenOrder } = props;
  const { t } = useTranslation();
  /** The way up out of the grid leads to the order that people looked at last. */
  const [upperMode, setUpperMode] = useState(sortMode);
  const [upperOption, setUpperOption] = useState<TvElement | null>(null);
  return (
    <CollectionHeader
      subtitle={described ? `${t(described.type)} - ${described.name}` : t('favorites.sortBy')}
      title={t('favorites')}
    >
      <TVFocusGuideView destinations={[upperOption]}>
        <ScrollView
          contentContainerStyle={styles.controls}
          horizontal={!isTV}
          showsHorizontalScrollIndicator={false}
        >
          <HeaderButton label={t('librarySort.title')} onPress={onOpenOrder} />
          {MODES.map((mode) => {
            const option = t(FAVORITE_SORT_LABELS[mode]);
            return (
              <HeaderButton
                key={mode}
                ref={mode === upperMode ? setUpperOption : undefined}
                accessibilityLabel={t('favorites.sortByOption', { option })}
                accessibilityRole="tab"
                isDimmed={mode !== sortMode}
                label={option}
                onFocus={() => setUpperMode(mode)}
                onPress={() => {
                  setUpperMode(mode);
                  onSort(mode);
                }}
                selected={mode === sortMode}
              />
            );
          })}
        </ScrollView>
      </TVFocusGuideView>
    </CollectionHeader>
  );
}

const styles = StyleSheet.create({
  controls: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm, padding: spacing.xs },
});

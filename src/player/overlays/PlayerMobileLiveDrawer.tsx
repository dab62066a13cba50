import { useCallback, useLayoutEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { useGuideOfRows, VISIBLE } from '../../browse/epgWindow/useGuideOfRows';
import type { ProviderLibraryDataGroup } from '../../browse/libraryGroups';
import { colors } from '../../core/theme/colors';
import { radii, spacing } from '../../core/theme/designTokens';
import { playerLayout } from '../../core/theme/layoutTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import { findCurrentProgram } from '../../epg/nowNext/currentProgram';
import { getEpgProgramsForChannel } from '../../library/epgLookup/epgLookupKeys';
import { TVCategoryDrawer, TvFocusableSurface } from '../../tv/kit';
import { FixedList, type FixedListElement, MaterialIcon, StyleSheet, Text, View } from '../../ui/ui';
import type { DrawerChannel } from '../live/liveDrawerRules';
import { DrawerChannelRow } from './DrawerChannelRow';
import { DrawerListEnd } from './DrawerListEnd';
import { DRAWER_ROW_HEIGHT, drawerRow } from './drawerRow';
import { PlayerActionButton } from './PlayerActionButton';
import { CURRENT_AT, type PlayerChannelDrawerProps } from './PlayerChannelDrawer';
import { usePlayerWallClock } from './usePlayerWallClock';

export interface PlayerMobileLiveDrawerProps extends Omit<PlayerChannelDrawerProps, 'title'> {
  showsCategories: boolean;
  categories: readonly ProviderLibraryDataGroup[];
  selectedCategoryTitle: string | undefined;
  onSelectCategory(category: ProviderLibraryDataGroup): void;
  onOpenCategories(): void;
  onOpenChannels(): void;
}

/** Channels and their categories in one drawer, for the pointer of a Mac. Mount it to open it. */
export function PlayerMobileLiveDrawer(props: PlayerMobileLiveDrawerProps) {
  const { showsCategories, selectedCategoryTitle, onClose, onOpenCategories } = props;
  const { t } = useTranslation();
  const { accentSoft } = useTheme();
  const tab = (isOpen: boolean) => [styles.tab, isOpen && { backgroundColor: accentSoft }];
  return (
    <TVCategoryDrawer
      onClose={onClose}
      panelStyle={styles.panel}
      title={showsCategories ? t('categories') : (selectedCategoryTitle ?? t('channels'))}
      visible
    >
      <View style={styles.tools}>
        <PlayerActionButton
          accessibilityLabel={t('back')}
          iconName="arrow-back"
          onPress={showsCategories ? onClose : onOpenCategories}
          style={styles.button}
        />
        <PlayerActionButton
          accessibilityLabel={t('categories')}
          iconName="category"
          label={t('categories')}
          onPress={onOpenCategories}
          style={tab(showsCategories)}
        />
        <PlayerActionButton
          accessibilityLabel={t('channels')}
          iconName="view-list"
          label={t('channels')}
          onPress={props.onOpenChannels}
          style={tab(!showsCategories)}
        />
        <PlayerActionButton
          accessibilityLabel={t('close')}
          iconName="close"
          onPress={onClose}
          style={styles.button}
        />
      </View>
      {showsCategories ? <Categories {...props} /> : <Channels {...props} />}
    </TVCategoryDrawer>
  );
}

function Categories({ categories, selectedCategoryTitle, onSelectCategory }: PlayerMobileLiveDrawerProps) {
  const renderItem = useCallback(
    ({ item }: { item: ProviderLibraryDataGroup }) => (
      <TvFocusableSurface
        accessibilityLabel={item.title}
        lowCost
        onPress={() => onSelectCategory(item)}
        selected={item.title === selectedCategoryTitle}
        style={drawerRow.row}
        variant="row"
      >
        <View style={drawerRow.texts}>
          <Text numberOfLines={1} style={drawerRow.name}>
            {item.title}
          </Text>
        </View>
        <Text style={drawerRow.note}>{item.count}</Text>
        <MaterialIcon color={colors.textDim} name="chevron-right" size={20} />
      </TvFocusableSurface>
    ),
    [selectedCategoryTitle, onSelectCategory],
  );
  return (
    <FixedList
      contentContainerStyle={styles.rows}
      data={categories}
      itemLength={DRAWER_ROW_HEIGHT}
      keyExtractor={({ key }) => key}
      renderItem={renderItem}
    />
  );
}

const MINUTE_MS = 60_000;

function Channels(props: PlayerMobileLiveDrawerProps) {
  const { channels, currentChannelId, epg, onSelect } = props;
  const list = useRef<FixedListElement>(null);
  const playing = useRef(channels.findIndex(({ id }) => id === currentChannelId));
  useLayoutEffect(() => {
    const index = playing.current;
    if (index >= 0) list.current?.scrollToIndex({ index, animated: false, viewPosition: CURRENT_AT });
  }, []);
  const minute = Math.floor(usePlayerWallClock() / MINUTE_MS);
  const renderItem = useCallback(
    ({ item }: { item: DrawerChannel }) => (
      <DrawerChannelRow
        channel={item}
        isPlaying={item.id === currentChannelId}
        onPress={() => onSelect(item)}
        programme={findCurrentProgram(getEpgProgramsForChannel(epg, item), minute * MINUTE_MS)?.title}
      />
    ),
    [epg, currentChannelId, onSelect, minute],
  );
  const askForGuide = useGuideOfRows(channels);
  const awaitsMore = props.hasMore && !props.isLoadingMore && !props.loadMoreFailed;
  return (
    <FixedList
      ref={list}
      contentContainerStyle={styles.rows}
      data={channels}
      footer={<DrawerListEnd {...props} />}
      itemLength={DRAWER_ROW_HEIGHT}
      keyExtractor={({ libraryKey }) => libraryKey}
      onEndReached={() => awaitsMore && props.onLoadMore()}
      onEndReachedThreshold={0.6}
      onVisibleItemsChange={askForGuide}
      renderItem={renderItem}
      visibleItems={VISIBLE}
    />
  );
}

const BUTTON = 44;
const styles = StyleSheet.create({
  panel: { width: playerLayout.liveDrawerWidth, maxWidth: '100%' },
  tools: { flexDirection: 'row', gap: spacing.sm, padding: spacing.md },
  rows: { paddingHorizontal: spacing.md },
  button: { width: BUTTON, height: BUTTON, borderRadius: radii.pill, backgroundColor: colors.overlayControl },
  tab: {
    flex: 1,
    minWidth: 0,
    height: BUTTON,
    borderRadius: radii.pill,
    backgroundColor: colors.overlayControl,
  },
});

import { useCallback, useImperativeHandle, useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { type LibraryActionItem, LibraryActionMenu } from '../../browse/LibraryActionMenu';
import { MiniPlayerDoorway } from '../../browse/MiniPlayerDoorway';
import { favoriteAction } from '../../browse/menu/favoriteAction';
import type { HomeTabSurfaceProps } from '../../browse/tabSurface';
import { isTV } from '../../core/device/runtimePlatform';
import { colors } from '../../core/theme/colors';
import { spacing } from '../../core/theme/designTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import { useIPTVAppState, useIPTVCollections, useIPTVProfiles, useMiniPlayerFocusEscape } from '../../state';
import { useMiniPlayerReach } from '../../state/playback/useMiniPlayerReach';
import { MediaEmptyState, MediaLoadingState } from '../../tv/kit';
import { useTvPlatformMetrics } from '../../tv/tokens/useTvPlatformMetrics';
import { useNewest } from '../../tv/useNewest';
import {
  FixedList,
  FOCUS_OUTLINE_REACH,
  StyleSheet,
  showAlert,
  TVFocusGuideView,
  useIsFocused,
  View,
} from '../../ui/ui';
import { buildSearchResultFavoriteItem, type SearchHit } from './SearchHit';
import { SearchPanel } from './SearchPanel';
import { SearchResultTileTV } from './SearchResultTileTV';
import { hitsOfTab, type SearchTabId, SearchTabs } from './SearchTabs';
import { useOpenHit } from './useOpenHit';
import { useSearchFocus } from './useSearchFocus';
import { useSearchResults } from './useSearchResults';

/** The search tab: one field over the library and the guide of one provider or of all. */
export function SearchScreenTVSurface({
  ref,
  isActive,
  isSidebarOpen,
  onReturnToSidebar,
}: HomeTabSurfaceProps) {
  const { t } = useTranslation();
  const { accent } = useTheme();
  const { tile } = useTvPlatformMetrics();
  const { isLoading: isAppLoading } = useIPTVAppState();
  const { profiles } = useIPTVProfiles();
  const collections = useIPTVCollections();
  const { isFavorite } = collections;
  const isOnTop = useIsFocused();
  const hasSmallPlayer = useMiniPlayerFocusEscape();
  const coveredBelow = useMiniPlayerReach();
  const [text, setText] = useState('');
  const [searchesAll, setSearchesAll] = useState(false);
  const [tab, setTab] = useState<SearchTabId>('all');
  const [menuHit, setMenuHit] = useState<SearchHit | null>(null);
  const hasProviders = profiles.length > 1;
  const { query, hits, answered, isLoading, submit } = useSearchResults(text, hasProviders && searchesAll);
  const shown = useMemo(() => hitsOfTab(hits, tab), [hits, tab]);
  const open = useNewest(useOpenHit(isActive));

  const typed = text.trim();
  const itemKeys = useMemo(() => shown.map(({ resultKey }) => resultKey), [shown]);
  const { fieldRef, listRef, getTileProps, focusHits, leaveHits, focusField, awaitHits } = useSearchFocus({
    itemKeys,
    isActive,
    isSidebarOpen: isSidebarOpen === true,
    isFree: isOnTop && !menuHit,
    isSettled: !isLoading && query === typed,
    onLeftOfField: () => typed === '' && onReturnToSidebar(),
  });

  useImperativeHandle(ref, () => {
    const closeTransientUi = () => {
      if (menuHit) {
        setMenuHit(null);
        return true;
      }
      if (!fieldRef.current?.isTVEditing?.()) return false;
      fieldRef.current.endTVEditing?.(true);
      return true;
    };
    return {
      isDataReady: () => !isAppLoading && !isLoading,
      focusPrimaryContent: () => (shown.length > 0 && focusHits()) || focusField(),
      restoreReturnTarget: focusHits,
      isModalOpen: () => menuHit !== null || fieldRef.current?.isTVEditing?.() === true,
      closeTransientUi,
      handleBack: closeTransientUi,
    };
  });

  const favoriteActionOf = (hit: SearchHit): LibraryActionItem => {
    const action = favoriteAction(buildSearchResultFavoriteItem(hit), { ...collections, t });
    const tellFailure = () => showAlert(t('error'), t('libraryActions.actionFailed'), [{ text: 'OK' }]);
    return { ...action, onPress: () => action.onPress().catch(tellFailure) };
  };

  const { listResultHeight: rowHeight, listResultGap: rowGap } = tile;
  const renderItem = useCallback(
    ({ item: hit }: { item: SearchHit }) => (
      <SearchResultTileTV
        {...getTileProps(hit.resultKey)}
        height={rowHeight}
        hit={hit}
        isFavorite={isFavorite(buildSearchResultFavoriteItem(hit).libraryKey)}
        onLongPress={() => setMenuHit(hit)}
        onPress={() => open.current(hit)}
      />
    ),
    [getTileProps, rowHeight, isFavorite],
  );

  return (
    <View style={styles.screen}>
      <SearchPanel
        ref={fieldRef}
        hasProviders={hasProviders}
        onChangeText={(changed) => {
          // On the way here the focus may have been meant for hits that come only now.
          leaveHits();
          setText(changed);
        }}
        onClear={() => {
          setText('');
          focusField();
        }}
        onSubmit={() => {
          submit();
          if (typed !== '') awaitHits();
        }}
        onToggleProviders={() => setSearchesAll(!searchesAll)}
        searchesAll={searchesAll}
        text={text}
      />
      {typed !== '' && (
        <SearchTabs
          hits={hits}
          onSelect={(chosen) => {
            setTab(chosen);
            awaitHits();
          }}
          selected={tab}
        />
      )}
      {typed === '' ? (
        <MediaEmptyState icon="search" title={t('search.typeToSearch')} />
      ) : isLoading && hits.length === 0 ? (
        <MediaLoadingState accent={accent} />
      ) : shown.length === 0 ? (
        <MediaEmptyState
          icon="search"
          message={t('search.noResultsFor', { query: query || typed })}
          title={t('search.noResults')}
        />
      ) : (
        <TVFocusGuideView
          autoFocus
          style={styles.results}
          trapFocusDown
          trapFocusLeft
          trapFocusRight={!hasSmallPlayer}
        >
          <FixedList
            // A finger leaves the list scrolled, and the best of the next hits would be out of sight.
            key={isTV ? undefined : `${tab} ${answered}`}
            ref={listRef}
            contentContainerStyle={[styles.rows, { paddingBottom: FOCUS_OUTLINE_REACH + coveredBelow }]}
            data={shown}
            extraData={collections.favorites}
            initialNumToRender={12}
            itemLength={rowHeight + rowGap}
            keyExtractor={keyOf}
            maxToRenderPerBatch={8}
            renderItem={renderItem}
            style={[styles.list, { scrollPaddingBottom: FOCUS_OUTLINE_REACH + coveredBelow }]}
          />
          {isTV && <MiniPlayerDoorway />}
        </TVFocusGuideView>
      )}
      {menuHit && (
        <LibraryActionMenu
          actions={[favoriteActionOf(menuHit)]}
          onClose={() => setMenuHit(null)}
          title={menuHit.name}
        />
      )}
    </View>
  );
}

const keyOf = ({ resultKey }: SearchHit) => resultKey;

const styles = StyleSheet.create({
  screen: { flex: 1, gap: spacing.sm, padding: isTV ? spacing.md : spacing.lg, backgroundColor: colors.bg },
  results: { flex: 1, minHeight: 0 },
  list: { flex: 1, scrollPadding: FOCUS_OUTLINE_REACH },
  rows: { padding: FOCUS_OUTLINE_REACH },
});

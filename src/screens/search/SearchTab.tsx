import { useCallback, useEffect, useImperativeHandle, useMemo, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { LibraryActionMenu } from '../../browse/LibraryActionMenu';
import { MiniPlayerDoorway } from '../../browse/MiniPlayerDoorway';
import type { HomeTabSurfaceProps } from '../../browse/tabSurface';
import { isTV } from '../../core/device/runtimePlatform';
import { colors } from '../../core/theme/colors';
import { spacing } from '../../core/theme/designTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import { useIPTVAppState, useIPTVCollections, useIPTVProfiles, useMiniPlayerFocusEscape } from '../../state';
import { rememberTvFocusedElement } from '../../tv/focusMemory/rememberTvFocus';
import { getTvFocusMemory } from '../../tv/focusMemory/TvFocusMemory';
import { useTVFocusableRefMap } from '../../tv/focusReturn/useTVFocusableRefMap';
import { useTvListFocusRequest } from '../../tv/focusReturn/useTvListFocusRequest';
import { MediaEmptyState, MediaLoadingState } from '../../tv/kit';
import type { ThemedTextInputElement } from '../../tv/textInput/ThemedTextInput';
import { useTvPlatformMetrics } from '../../tv/tokens/useTvPlatformMetrics';
import {
  FixedList,
  type FixedListElement,
  FOCUS_OUTLINE_REACH,
  StyleSheet,
  showAlert,
  TVFocusGuideView,
  useIsFocused,
  useNavigation,
  useRoute,
  View,
} from '../../ui/ui';
import { SearchField } from './SearchField';
import { buildSearchResultFavoriteItem, type SearchHit } from './SearchHit';
import { SearchResultRow } from './SearchResultRow';
import { hitsOfTab, type SearchTabId, SearchTabs } from './SearchTabs';
import { useOpenHit } from './useOpenHit';
import { useSearchResults } from './useSearchResults';

const SCREEN = 'search';
const FOCUSED_ROW_AT = 0.35;

/** The search tab: one field over the library and the guide of one provider or of all. */
export function SearchTab({ ref, isActive }: HomeTabSurfaceProps) {
  const { t } = useTranslation();
  const { accent } = useTheme();
  const { tile } = useTvPlatformMetrics();
  const { isLoading: isAppLoading } = useIPTVAppState();
  const { profiles } = useIPTVProfiles();
  const { isFavorite, addFavorite, removeFavorite } = useIPTVCollections();
  const isOnTop = useIsFocused();
  const hasSmallPlayer = useMiniPlayerFocusEscape();
  const [text, setText] = useState('');
  const [searchesAll, setSearchesAll] = useState(false);
  const [tab, setTab] = useState<SearchTabId>('all');
  const [menuHit, setMenuHit] = useState<SearchHit | null>(null);
  const hasProviders = profiles.length > 1;
  const { query, hits, isLoading, submit } = useSearchResults(text, hasProviders && searchesAll);
  const shown = useMemo(() => hitsOfTab(hits, tab), [hits, tab]);
  const open = useOpenHit();

  const field = useRef<ThemedTextInputElement>(null);
  const list = useRef<FixedListElement>(null);
  const { refs, getRefCallback } = useTVFocusableRefMap();
  const itemKeys = useMemo(() => shown.map(({ resultKey }) => resultKey), [shown]);
  const { preferredKey, requestFocus, markItemFocused, withdraw } = useTvListFocusRequest({
    screenId: SCREEN,
    itemKeys,
    isReady: isActive && isOnTop && !menuHit,
    scrollToIndex: (index) =>
      list.current?.scrollToIndex({ index, animated: false, viewPosition: FOCUSED_ROW_AT }),
    getTargetRef: (key) => refs.get(key),
  });
  const focusField = () => {
    withdraw();
    field.current?.focus?.();
    return true;
  };

  // Whoever comes to search wants to type.
  const wasActive = useRef(false);
  useEffect(() => {
    if (isActive && !wasActive.current) field.current?.focus?.();
    if (!isActive && wasActive.current) field.current?.blur?.();
    wasActive.current = isActive;
  }, [isActive]);

  // The hits of what was typed take the focus once they are there.
  const [awaitsHits, setAwaitsHits] = useState(false);
  useEffect(() => {
    if (!awaitsHits || isLoading || query !== text.trim()) return;
    setAwaitsHits(false);
    if (isTV && itemKeys[0] !== undefined) requestFocus(itemKeys[0]);
  }, [awaitsHits, isLoading, query, text, itemKeys, requestFocus]);

  const navigation = useNavigation();
  const returnKey = useRoute().params?.returnContentKey as string | undefined;
  useEffect(() => {
    if (!isActive || !returnKey) return;
    requestFocus(returnKey);
    navigation.setParams({ returnContentKey: undefined });
  }, [isActive, returnKey, requestFocus, navigation]);

  useImperativeHandle(ref, () => {
    const closeTransientUi = () => {
      if (menuHit) {
        setMenuHit(null);
        return true;
      }
      if (!field.current?.isTVEditing?.()) return false;
      field.current.endTVEditing?.(true);
      return true;
    };
    return {
      isDataReady: () => !isAppLoading && !isLoading,
      focusPrimaryContent: () => (query && requestFocus(returnKey)) || focusField(),
      restoreReturnTarget: () => requestFocus(returnKey),
      isModalOpen: () => menuHit !== null || field.current?.isTVEditing?.() === true,
      closeTransientUi,
      handleBack: closeTransientUi,
    };
  });

  const toggleFavorite = async (hit: SearchHit) => {
    const favorite = buildSearchResultFavoriteItem(hit);
    const change = isFavorite(favorite.libraryKey)
      ? removeFavorite(favorite.libraryKey)
      : addFavorite(favorite);
    await change.catch(() =>
      showAlert(t('error'), t('libraryActions.actionFailed'), [
        { text: 'OK', onPress: () => requestFocus(hit.resultKey) },
      ]),
    );
  };

  const { listResultHeight: rowHeight, listResultGap: rowGap } = tile;
  const renderItem = useCallback(
    ({ item: hit }: { item: SearchHit }) => {
      const { resultKey } = hit;
      return (
        <SearchResultRow
          ref={getRefCallback(resultKey)}
          hasTVPreferredFocus={resultKey === preferredKey}
          height={rowHeight}
          hit={hit}
          isFavorite={isFavorite(buildSearchResultFavoriteItem(hit).libraryKey)}
          onFocus={() => {
            rememberTvFocusedElement(getTvFocusMemory(), SCREEN, resultKey);
            markItemFocused(resultKey);
          }}
          onLongPress={() => setMenuHit(hit)}
          onPress={() => open(hit)}
        />
      );
    },
    [getRefCallback, preferredKey, rowHeight, isFavorite, markItemFocused, open],
  );

  const typed = text.trim();
  const isMenuFavorite = menuHit !== null && isFavorite(buildSearchResultFavoriteItem(menuHit).libraryKey);
  return (
    <View style={styles.screen}>
      <SearchField
        ref={field}
        hasProviders={hasProviders}
        onChangeText={setText}
        onFocus={withdraw}
        onSubmit={() => {
          submit();
          setAwaitsHits(typed !== '');
        }}
        onToggleProviders={() => setSearchesAll(!searchesAll)}
        searchesAll={searchesAll}
        text={text}
      />
      {typed !== '' && <SearchTabs hits={hits} onSelect={setTab} selected={tab} />}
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
            ref={list}
            contentContainerStyle={styles.rows}
            data={shown}
            initialNumToRender={12}
            itemLength={rowHeight + rowGap}
            keyExtractor={keyOf}
            maxToRenderPerBatch={8}
            renderItem={renderItem}
            style={styles.list}
          />
          {isTV && <MiniPlayerDoorway />}
        </TVFocusGuideView>
      )}
      {menuHit && (
        <LibraryActionMenu
          actions={[
            {
              key: 'favorite',
              icon: isMenuFavorite ? 'favorite' : 'favorite-border',
              label: t(isMenuFavorite ? 'libraryActions.removeFavorite' : 'libraryActions.addFavorite'),
              onPress: () => toggleFavorite(menuHit),
            },
          ]}
          onClose={(options) => {
            setMenuHit(null);
            if (options?.restoreFocus !== false && !requestFocus(menuHit.resultKey)) focusField();
          }}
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

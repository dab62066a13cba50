import { useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { colors } from '../../core/theme/colors';
import { radii, spacing, typography } from '../../core/theme/designTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import { TvFocusableSurface } from '../../tv/kit';
import {
  FOCUS_OUTLINE_REACH,
  ScrollView,
  StyleSheet,
  Text,
  TVFocusGuideView,
  type TvElement,
} from '../../ui/ui';
import type { SearchHit } from './SearchHit';

const TABS = {
  all: 'search.tabAll',
  live: 'live',
  movie: 'movies',
  series: 'series',
  epg: 'search.tabEpg',
} as const;

export type SearchTabId = keyof typeof TABS;

export const hitsOfTab = (hits: readonly SearchHit[], tab: SearchTabId): readonly SearchHit[] =>
  tab === 'all' ? hits : hits.filter(({ mediaType }) => mediaType === tab);

interface SearchTabsProps {
  hits: readonly SearchHit[];
  selected: SearchTabId;
  onSelect(tab: SearchTabId): void;
}

/** The hits by what they are, with their numbers. */
export function SearchTabs({ hits, selected, onSelect }: SearchTabsProps) {
  const { t } = useTranslation();
  const { accent, accentSoft } = useTheme();
  const chosen = useRef<TvElement>(null);
  return (
    <TVFocusGuideView destinations={() => [chosen.current]} trapFocusRight>
      <ScrollView
        contentContainerStyle={styles.tabs}
        horizontal
        showsHorizontalScrollIndicator={false}
        style={styles.strip}
      >
        {(Object.keys(TABS) as SearchTabId[]).map((tab) => {
          const isSelected = tab === selected;
          const color = isSelected ? accent : colors.textDim;
          return (
            <TvFocusableSurface
              key={tab}
              ref={isSelected ? chosen : undefined}
              accessibilityLabel={t(TABS[tab])}
              accessibilityRole="tab"
              accessibilityState={{ selected: isSelected }}
              lowCost
              onPress={() => onSelect(tab)}
              selected={isSelected}
              style={[styles.tab, isSelected && { backgroundColor: accentSoft }]}
              variant="button"
            >
              <Text style={[styles.label, { color }]}>{t(TABS[tab])}</Text>
              <Text style={[styles.count, { color }]}>{hitsOfTab(hits, tab).length}</Text>
            </TvFocusableSurface>
          );
        })}
      </ScrollView>
    </TVFocusGuideView>
  );
}

const styles = StyleSheet.create({
  strip: { flexGrow: 0 },
  tabs: { gap: spacing.sm, padding: FOCUS_OUTLINE_REACH },
  tab: {
    flexDirection: 'row',
    alignItems: 'center',
    minHeight: 40,
    gap: spacing.sm,
    paddingHorizontal: spacing.lg,
    borderRadius: radii.pill,
  },
  label: { ...typography.body, fontWeight: '700' },
  count: { ...typography.caption },
});

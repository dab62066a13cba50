import { type RefObject, useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import { isAppleTV } from '../../core/device/runtimePlatform';
import { settingsPalette } from '../../core/settings/settingsPalette';
import { spacing } from '../../core/theme/designTokens';
import { liveListLayout } from '../../core/theme/layoutTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import { useTVFocusGuideDestinations } from '../../tv/focus/useTVFocusGuideDestinations';
import { TvFocusableSurface } from '../../tv/kit';
import { textSize } from '../../tv/tokens/textSize';
import { useTvPlatformMetrics } from '../../tv/tokens/useTvPlatformMetrics';
import {
  MaterialIcon,
  type MaterialIconName,
  StyleSheet,
  Text,
  TVFocusGuideView,
  type TvElement,
} from '../../ui/ui';
import type { LiveViewMode } from './useLiveViewMode';

interface SortAction {
  disabled: boolean;
  onPress(): void;
}

/** The buttons that lead to the list and to the guide. */
export type LiveViewButtons = Record<LiveViewMode, RefObject<TvElement | null>>;

interface LiveHeaderProps {
  viewButtons: LiveViewButtons;
  viewMode: LiveViewMode;
  onViewModeChange(mode: LiveViewMode): void;
  selectedGroup?: string;
}

interface LiveHeaderBarProps extends LiveHeaderProps {
  categorySortAction: SortAction;
  itemSortAction: SortAction;
}

const LIVE_HEADER_HEIGHT = isAppleTV ? liveListLayout.appleTVGuide.headerHeight : 52;
const ICON_SIZE = isAppleTV ? 24 : 18;

/** Leads to the list and to the guide, and tells whose channels these are. */
function LiveHeader({ viewButtons, viewMode, onViewModeChange, selectedGroup }: LiveHeaderProps) {
  const { accent } = useTheme();
  const { t } = useTranslation();
  const { typography } = useTvPlatformMetrics();
  const view = (mode: LiveViewMode, icon: MaterialIconName, text: string, label: string) => {
    const isShown = mode === viewMode;
    const color = isShown ? accent : settingsPalette.textSecondary;
    return (
      <TvFocusableSurface
        ref={viewButtons[mode]}
        accessibilityLabel={label}
        lowCost
        motion="none"
        onPress={() => onViewModeChange(mode)}
        style={styles.view}
        selected={isShown}
        variant="button"
      >
        <MaterialIcon color={color} name={icon} size={ICON_SIZE} />
        <Text numberOfLines={1} style={[styles.label, textSize(typography.actionLabel), { color }]}>
          {text}
        </Text>
      </TvFocusableSurface>
    );
  };
  return (
    <>
      {view('list', 'list', t('list'), t('a11y.listView'))}
      {view('epg', 'grid-on', t('epgShort'), t('a11y.epgGridView'))}
      <Text numberOfLines={1} style={[styles.title, textSize(typography.section + 2)]}>
        {selectedGroup}
      </Text>
    </>
  );
}

/** Above the channels of a television, and scrolling away with them. */
export function LiveHeaderBar({ categorySortAction, itemSortAction, ...header }: LiveHeaderBarProps) {
  const { viewButtons, viewMode } = header;
  const { t } = useTranslation();
  const { typography } = useTvPlatformMetrics();
  // Whoever comes up from the channels is more often on the way to the guide than to an order.
  const shownView = useTVFocusGuideDestinations(
    useMemo(() => [viewButtons[viewMode]], [viewButtons, viewMode]),
  );
  const button = (label: string, { disabled, onPress }: SortAction) => (
    <TvFocusableSurface
      accessibilityLabel={label}
      disabled={disabled}
      lowCost
      motion="none"
      onPress={onPress}
      style={styles.button}
      variant="button"
    >
      <Text numberOfLines={1} style={[styles.label, textSize(typography.actionLabel)]}>
        {label}
      </Text>
    </TvFocusableSurface>
  );
  return (
    <TVFocusGuideView destinations={shownView} style={styles.bar}>
      <LiveHeader {...header} />
      {button(t('librarySort.tvCategories'), categorySortAction)}
      {button(t('librarySort.tvItems'), itemSortAction)}
    </TVFocusGuideView>
  );
}

const styles = StyleSheet.create({
  bar: { height: LIVE_HEADER_HEIGHT, flexDirection: 'row', alignItems: 'center', gap: spacing.md },
  title: { flex: 1, minWidth: 0, color: settingsPalette.textSecondary, fontWeight: '800' },
  button: { minWidth: 120, minHeight: 40, height: 40 },
  view: { minHeight: 40, height: 40, flexDirection: 'row', gap: spacing.xs },
  label: { color: settingsPalette.text, fontWeight: '700' },
});

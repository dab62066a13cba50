/*
 * Shows the category groups of a tab as a rail inside a drawer, which is open exactly while
 * `initialTitle` is not null. While closed it keeps up with the groups; once open it holds on to
 * the list from before, to know where the starting category stood. Presses and long presses hand
 * the group's title to the caller, who also has to close the drawer by passing null again.
 */
import { useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { isTV } from '../core/device/runtimePlatform';
import { useMiniPlayerReach } from '../state/playback/useMiniPlayerReach';
import { resolveNearestTvFocusKey } from '../tv/focus/resolveNearestTvFocusKey';
import { TVCategoryDrawer } from '../tv/kit';
import { resolveMediaCategoryMetrics } from '../tv/lists/mediaCategoryMetrics';
import { TVCategoryRail } from '../tv/lists/TVCategoryRail';
import { useTvPlatformMetrics } from '../tv/tokens/useTvPlatformMetrics';
import { FOCUS_OUTLINE_REACH } from '../ui/ui';
import type { ProviderLibraryDataGroup } from './libraryGroups';

interface CategoryDrawerProps {
  /** Names the list in focus diagnostics. */
  diagnosticSurface: string;
  /** The category that it begins with; null while it is closed. */
  initialTitle: string | null;
  /**
   * Titles serve as keys for focus and selection, so each must occur only once.
   */
  groups: readonly ProviderLibraryDataGroup[];
  selectedTitle?: string;
  onSelect(title: string): void;
  onLongPress(title: string): void;
  onClose(): void;
  onClosedFocusReturn(): void;
}

/**
 * Also the floor for the rail width: 240 becomes 300, while 340 stays as it is.
 */
const LEAST_WIDTH = 300;

/** The categories of a tab, over what it shows. */
export function CategoryDrawer(props: CategoryDrawerProps) {
  const { initialTitle, groups, selectedTitle, onSelect, onLongPress } = props;
  const isOpen = initialTitle !== null;
  /** From before it opened: the category that it is to begin with may have been hidden just now. */
  const [knownGroups, setKnownGroups] = useState(groups);
  // Set while rendering, so React renders again at once with the new list, and then both are equal
  // and it stops. While the drawer is open nothing is taken over.
  if (!isOpen && knownGroups !== groups) setKnownGroups(groups);
  // If A, B and C were known and B has just been hidden, the keys are A and C and the index is 1,
  // B's old place. Searching the current groups would give -1.
  const initialFocusKey =
    isOpen &&
    resolveNearestTvFocusKey({
      orderedKeys: groups.map(({ title }) => title),
      triggerKey: initialTitle,
      triggerIndex: knownGroups.findIndex(({ title }) => title === initialTitle),
    });
  const { t } = useTranslation();
  const { layout, tile } = useTvPlatformMetrics();
  const coveredBelow = useMiniPlayerReach();
  // The inset comes after the spread, so it replaces any that the resolver returns.
  const tvMetrics = useMemo(
    () => ({
      ...resolveMediaCategoryMetrics({
        width: 0,
        isTV: true,
        tvCategoryRowHeight: tile.categoryHeight,
        tvContentGutter: layout.contentGutter,
        tvGridGap: tile.gridGap,
      }),
      rowHorizontalInset: FOCUS_OUTLINE_REACH + 2,
    }),
    [layout, tile],
  );
  return (
    <TVCategoryDrawer
      onClose={props.onClose}
      onClosedFocusReturn={props.onClosedFocusReturn}
      panelStyle={!isTV && { width: LEAST_WIDTH }}
      title={t('categories')}
      visible={isOpen}
      width={Math.max(layout.railWidth, LEAST_WIDTH)}
    >
      <TVCategoryRail
        compact
        contentContainerStyle={!isTV && coveredBelow > 0 && { paddingBottom: coveredBelow }}
        diagnosticSurface={props.diagnosticSurface}
        getAccessibilityLabel={({ title }) => t('a11y.selectCategory', { title })}
        initialFocusKey={initialFocusKey || null}
        items={groups}
        // A phone has its own, as everywhere.
        metrics={isTV ? tvMetrics : undefined}
        navigationActive={isOpen}
        onLongPressItem={({ title }) => onLongPress(title)}
        onPressItem={({ title }) => onSelect(title)}
        selectedKey={selectedTitle}
        showHeader={false}
        title={t('categories')}
      />
    </TVCategoryDrawer>
  );
}

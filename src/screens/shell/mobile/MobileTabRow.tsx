import { useCallback, useEffect, useRef, useState } from 'react';
import type { HomeTabId } from '../../../core/routeParams';
import { settingsPalette } from '../../../core/settings/settingsPalette';
import { spacing } from '../../../core/theme/designTokens';
import { MaterialIcon, ScrollView, type ScrollViewElement, StyleSheet, View } from '../../../ui/ui';
import type { HomeTabItem } from '../homeTabs';
import { MobileTabItem } from './MobileTabItem';
import { resolveTabRowCues, resolveTabRowOffset } from './tabRowScroll';

export interface MobileTabRowProps {
  tabs: readonly HomeTabItem[];
  activeTab: HomeTabId;
  compact: boolean;
  minHeight: number;
  onTabPress(tab: HomeTabId): void;
}

type Chips = ReadonlyMap<HomeTabId, { x: number; width: number }>;

/** The tabs as chips in a row that shows where it goes on, and keeps the active one in view. */
export function MobileTabRow({ tabs, activeTab, compact, minHeight, onTabPress }: MobileTabRowProps) {
  const scroller = useRef<ScrollViewElement>(null);
  const [offset, setOffset] = useState(0);
  const [visibleWidth, setVisibleWidth] = useState(0);
  const [contentWidth, setContentWidth] = useState(0);
  const [chips, setChips] = useState<Chips>(new Map());
  const newestOffset = useRef(0);

  const placeChip = useCallback((id: HomeTabId, x: number, width: number) => {
    setChips((known) => {
      const old = known.get(id);
      return old?.x === x && old.width === width ? known : new Map(known).set(id, { x, width });
    });
  }, []);
  const moveTo = (x: number) => {
    newestOffset.current = x;
    setOffset(x);
  };
  useEffect(() => {
    const chip = chips.get(activeTab);
    if (!chip || visibleWidth === 0) return;
    const x = resolveTabRowOffset({ offset: newestOffset.current, visibleWidth }, chip);
    if (x === null) return;
    scroller.current?.scrollTo({ x, animated: true });
    newestOffset.current = x;
    setOffset(x);
  }, [activeTab, chips, visibleWidth]);

  const cues = resolveTabRowCues({ offset, visibleWidth, contentWidth });
  return (
    <View style={[styles.row, { minHeight }]}>
      <ScrollView
        ref={scroller}
        accessibilityRole="tablist"
        contentContainerStyle={styles.chips}
        horizontal
        onContentSizeChange={setContentWidth}
        onLayout={({ nativeEvent }) => setVisibleWidth(nativeEvent.layout.width)}
        onScroll={({ nativeEvent }) => moveTo(nativeEvent.contentOffset.x)}
        scrollEventThrottle={16}
        showsHorizontalScrollIndicator={false}
      >
        {tabs.map((tab) => (
          <MobileTabItem
            key={tab.id}
            compact={compact}
            isActive={tab.id === activeTab}
            onLayout={(x, width) => placeChip(tab.id, x, width)}
            onPress={() => onTabPress(tab.id)}
            tab={tab}
          />
        ))}
      </ScrollView>
      {cues.left && <Cue side="left" />}
      {cues.right && <Cue side="right" />}
    </View>
  );
}

function Cue({ side }: { side: 'left' | 'right' }) {
  return (
    <View pointerEvents="none" style={[styles.cue, { [side]: 0 }]}>
      <MaterialIcon color={settingsPalette.textSecondary} name={`chevron-${side}`} size={20} />
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexGrow: 1, flexShrink: 1, minWidth: 0, justifyContent: 'center' },
  // The room at the end lets the last chip come clear of the cue.
  chips: { alignItems: 'center', gap: spacing.xs, paddingLeft: spacing.md, paddingRight: 20 },
  cue: {
    position: 'absolute',
    top: 0,
    bottom: 0,
    width: 22,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: settingsPalette.surface,
  },
});

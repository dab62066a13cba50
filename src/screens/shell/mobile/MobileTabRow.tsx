import { TabRow } from '../../../browse/TabRow';
import type { HomeTabId } from '../../../core/routeParams';
import { settingsPalette } from '../../../core/settings/settingsPalette';
import { spacing } from '../../../core/theme/designTokens';
import { StyleSheet } from '../../../ui/ui';
import type { HomeTabItem } from '../homeTabs';
import { MobileTabItem } from './MobileTabItem';

export interface MobileTabRowProps {
  tabs: readonly HomeTabItem[];
  activeTab: HomeTabId;
  compact: boolean;
  minHeight: number;
  onTabPress(tab: HomeTabId): void;
}

const CHIP_MARGIN = 12;

/** The tabs of the home screen as chips. */
export const MobileTabRow = ({ tabs, activeTab, compact, minHeight, onTabPress }: MobileTabRowProps) => (
  <TabRow
    activeTab={activeTab}
    backgroundColor={settingsPalette.surface}
    contentContainerStyle={styles.chips}
    cueColor={settingsPalette.textSecondary}
    margin={CHIP_MARGIN}
    style={[styles.row, { minHeight }]}
  >
    {(place) =>
      tabs.map((tab) => (
        <MobileTabItem
          key={tab.id}
          compact={compact}
          isActive={tab.id === activeTab}
          onLayout={(x, width) => place(tab.id, x, width)}
          onPress={() => onTabPress(tab.id)}
          tab={tab}
        />
      ))
    }
  </TabRow>
);

const styles = StyleSheet.create({
  row: { flexGrow: 1, flexShrink: 1, minWidth: 0, justifyContent: 'center' },
  // The room at the end lets the last chip come clear of the cue.
  chips: { alignItems: 'center', gap: spacing.xs, paddingLeft: spacing.md, paddingRight: 20 },
});

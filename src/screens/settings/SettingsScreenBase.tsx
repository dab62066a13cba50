import { type ReactNode, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { type PlaceTab, TabRow } from '../../browse/TabRow';
import type { HomeTabSurfaceProps } from '../../browse/tabSurface';
import { isTV } from '../../core/device/runtimePlatform';
import { colors } from '../../core/theme/colors';
import { spacing } from '../../core/theme/designTokens';
import { useMiniPlayerReach } from '../../state/playback/useMiniPlayerReach';
import { useTvPlatformMetrics } from '../../tv/tokens/useTvPlatformMetrics';
import { FOCUS_OUTLINE_REACH, ScrollView, StyleSheet, TVFocusGuideView, View } from '../../ui/ui';
import { CategoryEntry } from './CategoryEntry';
import { EpgSourcesCard } from './EpgSourcesCard';
import { SettingsAdvancedSection } from './SettingsAdvancedSection';
import { categoryKey, ENTRY_OPTION_KEY, rowKey } from './SettingsFocus';
import { SettingsFrameProvider } from './SettingsFrame';
import { SettingsGeneralSection, useUpdateInterval } from './SettingsGeneralSection';
import { SettingsParentalSection } from './SettingsParentalSection';
import { SettingsPlaybackSection } from './SettingsPlaybackSection';
import { SettingsProviderManagement } from './SettingsProviderManagement';
import { SubMenuPanel } from './SubMenuPanel';
import { SETTINGS_CATEGORIES, SETTINGS_CATEGORY_ORDER, type SettingsCategoryId } from './settingsCategories';
import { UserAgentCard, type UserAgentDraft } from './UserAgentCard';
import { useProviderEdits } from './useProviderEdits';
import { useProviderSettingsController } from './useProviderSettingsController';
import { useSettingsFocusController } from './useSettingsFocusController';

/** Of a category, with its icon; the rail of a large window is narrower. */
const LONGEST_WORD_WIDTH = 200;

/** Diagnostics are for those whom support has told where to find them. */
const VERSION_PRESSES = 7;

interface SettingsScreenProps extends HomeTabSurfaceProps {
  /** Below the providers: how they are kept alike on several devices. */
  syncRow?: ReactNode;
}

/** The settings tab: five categories, and the rows or the choices of one. */
export function SettingsScreenBase({ ref, syncRow }: SettingsScreenProps) {
  const { t } = useTranslation();
  const { layout } = useTvPlatformMetrics();
  const coveredBelow = useMiniPlayerReach();
  const controller = useSettingsFocusController(ref);
  const { activeCategory, activeSubMenu, nodeByKey } = controller;
  const providers = useProviderSettingsController();
  const updateInterval = useUpdateInterval();
  // What is typed outlives its category.
  const editOf = useProviderEdits();
  const [globalEpgSourceDraft, setGlobalEpgSourceDraft] = useState('');
  const [providerUserAgentDraft, setProviderUserAgentDraft] = useState<UserAgentDraft | null>(null);
  const [versionPresses, setVersionPresses] = useState(0);
  const { firstRow, labelKey } = SETTINGS_CATEGORIES[activeCategory];

  const rows: Record<SettingsCategoryId, () => ReactNode> = {
    playlists: () => (
      <SettingsProviderManagement
        editOf={editOf}
        onDelete={providers.handleDeleteProfile}
        onLoad={providers.loadProvider}
      >
        <EpgSourcesCard draft={globalEpgSourceDraft} onChangeDraft={setGlobalEpgSourceDraft} />
        {syncRow}
      </SettingsProviderManagement>
    ),
    general: () => (
      <SettingsGeneralSection
        onDialogClose={controller.restoreSettingRowFocus}
        onManualUpdate={providers.handleManualUpdate}
        onVersionPress={() => setVersionPresses((presses) => presses + 1)}
        updateInterval={updateInterval}
      />
    ),
    playback: () => <SettingsPlaybackSection />,
    parental: () => <SettingsParentalSection />,
    advanced: () => (
      <SettingsAdvancedSection
        onClearCache={providers.handleClearCache}
        onLogout={providers.handleLogout}
        showsDiagnostics={versionPresses >= VERSION_PRESSES}
      >
        <UserAgentCard draft={providerUserAgentDraft} onChangeDraft={setProviderUserAgentDraft} />
      </SettingsAdvancedSection>
    ),
  };
  const entries = (place?: PlaceTab) =>
    SETTINGS_CATEGORY_ORDER.map((category) => {
      const selected = category === activeCategory;
      return (
        <CategoryEntry
          key={category}
          ref={controller.frame.getRefCallback(categoryKey(category))}
          category={category}
          disabled={activeSubMenu !== null}
          // The rows on the screen are those of another category: right brings its own first.
          nextFocusRight={nodeByKey.get(selected ? rowKey(firstRow) : categoryKey(category))}
          onPlace={place}
          onPress={() => controller.activateCategoryAndFocusContent(category)}
          selected={selected}
        />
      );
    });
  const content = (
    // A new category has new rows: one that took over the element of another would keep its focus.
    <View key={activeSubMenu ? 'choices' : activeCategory} scrollSnapAlign="center" style={styles.rows}>
      {activeSubMenu ? (
        <SubMenuPanel
          category={t(labelKey)}
          entryNode={nodeByKey.get(ENTRY_OPTION_KEY)}
          onClose={controller.closeActiveSubMenuAndRestoreFocus}
          onSelect={controller.handleSubMenuSelection}
          subMenu={activeSubMenu}
        />
      ) : (
        rows[activeCategory]()
      )}
    </View>
  );

  return (
    <SettingsFrameProvider value={controller.frame}>
      {isTV ? (
        <TVFocusGuideView
          onFocusCapture={controller.onFocusCapture}
          onFocusLeave={controller.onFocusLeave}
          style={styles.tv}
        >
          <TVFocusGuideView
            destinations={[nodeByKey.get(categoryKey(activeCategory))]}
            style={[styles.rail, { width: Math.max(layout.railWidth, LONGEST_WORD_WIDTH) }]}
          >
            {entries()}
          </TVFocusGuideView>
          <TVFocusGuideView destinations={[nodeByKey.get(rowKey(firstRow))]} style={styles.content}>
            <ScrollView
              contentContainerStyle={[styles.column, { paddingBottom: FOCUS_OUTLINE_REACH + coveredBelow }]}
              style={{ scrollPaddingBottom: FOCUS_OUTLINE_REACH + coveredBelow }}
            >
              {content}
            </ScrollView>
          </TVFocusGuideView>
        </TVFocusGuideView>
      ) : (
        <ScrollView style={styles.phone}>
          <TabRow
            activeTab={activeCategory}
            backgroundColor={colors.bg}
            contentContainerStyle={styles.tabs}
            cueColor={colors.textDim}
            // A press on an arrow reaches the neighbour below it.
            margin={spacing.xxl}
          >
            {entries}
          </TabRow>
          <View style={[styles.page, { paddingBottom: spacing.lg + coveredBelow }]}>{content}</View>
        </ScrollView>
      )}
    </SettingsFrameProvider>
  );
}

const styles = StyleSheet.create({
  tv: { flex: 1, flexDirection: 'row', gap: spacing.md, padding: spacing.md, backgroundColor: colors.bg },
  rail: { gap: spacing.sm },
  content: { flex: 1, minWidth: 0 },
  column: { padding: FOCUS_OUTLINE_REACH },
  phone: { flex: 1, backgroundColor: colors.bg },
  // Room for the margin beside the last one.
  tabs: { paddingRight: spacing.xxl },
  page: { padding: spacing.lg },
  rows: { gap: spacing.sm },
});

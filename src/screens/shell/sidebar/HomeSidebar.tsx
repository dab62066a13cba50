import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { isAppleTV } from '../../../core/device/runtimePlatform';
import type { ProviderProfile } from '../../../core/providerProfile';
import type { HomeTabId } from '../../../core/routeParams';
import { settingsPalette } from '../../../core/settings/settingsPalette';
import { spacing, typography } from '../../../core/theme/designTokens';
import { BrandMark, TvFocusBoundary } from '../../../tv/kit';
import { StyleSheet, Text, useWindowFacts, View } from '../../../ui/ui';
import { ADULT_VISIBILITY_FOCUS_KEY } from '../adultVisibilityFocusKey';
import type { HomeTabItem } from '../homeTabs';
import { AdultVisibilityAction } from './AdultVisibilityAction';
import { HomeProviderPicker } from './HomeProviderPicker';
import { sidebarTokens } from './sidebarTokens';
import { TVSidebarItem } from './TVSidebarItem';
import { PROVIDER_SWITCH_KEY, type SidebarFocusOptions, useSidebarFocus } from './useSidebarFocus';

export interface HomeSidebarProps extends SidebarFocusOptions {
  tabs: readonly HomeTabItem[];
  /** Called for the active tab too. */
  onTabPress(tab: HomeTabId): void;
  profiles: readonly ProviderProfile[];
  currentProfileId?: string;
  /** Of what the library shows. */
  currentProfileName?: string;
  isAllProvidersScope: boolean;
  /** Without a profile: all providers. */
  onProviderPress(profile?: ProviderProfile): void;
}

const BRAND_SIZE = isAppleTV ? 32 : 24;

/** All ways out of the content: labels while it has the focus, icons while the content has it. */
export function HomeSidebar(props: HomeSidebarProps) {
  const { tabs, activeTab, profiles, isSidebarExpanded: isExpanded, suspendSidebarFocus } = props;
  const { t } = useTranslation();
  const { insets } = useWindowFacts();
  const focus = useSidebarFocus(props);
  const [isPickerOpen, setPickerOpen] = useState(false);
  const isTVFocusDisabled = suspendSidebarFocus || isPickerOpen;
  const inset = isExpanded ? Math.max(0, insets.left) : 0;
  const width = (isExpanded ? sidebarTokens.width : sidebarTokens.collapsedWidth) + inset;
  return (
    <TvFocusBoundary
      autoFocus={isExpanded && !isTVFocusDisabled}
      style={[styles.sidebar, { width, paddingLeft: inset }]}
      // Beyond its ends lie the buttons above some tabs. While a tab is on its way, any key may lead there.
      trapFocusDown={!isTVFocusDisabled}
      trapFocusUp={!isTVFocusDisabled}
    >
      <View style={styles.brand}>
        <BrandMark size={BRAND_SIZE} />
        {isExpanded && <Text style={styles.product}>Velmora</Text>}
      </View>
      <View style={styles.section}>{isExpanded && <Text style={styles.sectionLabel}>{t('menu')}</Text>}</View>
      <View style={styles.entries}>
        {tabs.map(({ id, icon, label }) => (
          <TVSidebarItem
            key={id}
            {...focus.entryProps(`tab:${id}`)}
            icon={icon}
            isActive={id === activeTab}
            isTVFocusDisabled={isTVFocusDisabled}
            label={label}
            onPress={() => props.onTabPress(id)}
            showLabel={isExpanded}
            testID={`home-nav-${id}`}
          />
        ))}
        <AdultVisibilityAction
          {...focus.entryProps(ADULT_VISIBILITY_FOCUS_KEY)}
          disabled={isTVFocusDisabled}
          entries={focus.entries}
          showLabel={isExpanded}
        />
      </View>
      {profiles.length > 0 && (
        <View style={styles.provider}>
          <TVSidebarItem
            {...focus.entryProps(PROVIDER_SWITCH_KEY)}
            accessibilityExpanded={isPickerOpen}
            accessibilityRole="button"
            icon="dns"
            isActive={false}
            isTVFocusDisabled={isTVFocusDisabled}
            label={props.currentProfileName || t('providers')}
            onPress={() => {
              focus.stopPickerReturn();
              setPickerOpen(true);
            }}
            showLabel={isExpanded}
            testID="home-provider-switch"
          />
        </View>
      )}
      <HomeProviderPicker
        currentProfileId={props.currentProfileId}
        isAllProvidersScope={props.isAllProvidersScope}
        onChoose={props.onProviderPress}
        onClose={() => setPickerOpen(false)}
        onClosedFocusReturn={focus.returnToProviderSwitch}
        profiles={profiles}
        visible={isPickerOpen}
      />
    </TvFocusBoundary>
  );
}

const styles = StyleSheet.create({
  sidebar: {
    paddingVertical: spacing.lg,
    borderRightWidth: 1,
    borderRightColor: settingsPalette.divider,
    backgroundColor: settingsPalette.surface,
  },
  brand: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    height: 35 + spacing.md,
    paddingLeft: (sidebarTokens.collapsedWidth - BRAND_SIZE) / 2,
    paddingBottom: spacing.md,
  },
  product: { ...typography.subtitle, color: settingsPalette.text, fontWeight: '800', lineHeight: 20 },
  section: { height: 16 + spacing.xs, paddingHorizontal: spacing.xl },
  sectionLabel: { ...typography.eyebrow, lineHeight: 16, color: settingsPalette.textMuted },
  entries: { paddingHorizontal: spacing.sm },
  provider: {
    marginTop: 'auto',
    marginHorizontal: spacing.sm,
    paddingTop: spacing.sm,
    borderTopWidth: 1,
    borderTopColor: settingsPalette.divider,
  },
});

import type { TFunction } from 'i18next';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { getProfileDisplayName } from '../../../core/profiles/profileDisplayName';
import type { ProviderProfile } from '../../../core/providerProfile';
import type { HomeTabId } from '../../../core/routeParams';
import { settingsPalette } from '../../../core/settings/settingsPalette';
import { spacing } from '../../../core/theme/designTokens';
import { mobileEpgLayout } from '../../../core/theme/layoutTokens';
import { BrandMark } from '../../../tv/kit';
import { resolveMediaHeaderMetrics } from '../../../tv/lists/mediaHeaderMetrics';
import { TVTouchableOpacity } from '../../../tv/tiles/TVTouchableOpacity';
import { MaterialIcon, StyleSheet, Text, useHardwareBack, useWindowFacts, View } from '../../../ui/ui';
import type { HomeTabItem } from '../homeTabs';
import { AdultVisibilityAction } from './AdultVisibilityAction';
import { MobileHeaderAction } from './MobileHeaderAction';
import { MobileTabRow } from './MobileTabRow';
import { ProviderDropDown } from './ProviderDropDown';

export interface MobileTopTabBarProps {
  tabs: readonly HomeTabItem[];
  activeTab: HomeTabId;
  onTabPress(tab: HomeTabId): void;
  profiles: readonly ProviderProfile[];
  currentProfileId?: string;
  isAllProvidersScope: boolean;
  /** Without a profile: all providers. */
  onProviderPress(profile?: ProviderProfile): void;
}

const COMPACT_HEIGHT = mobileEpgLayout.landscape.navigationHeight;
/** Actions of the header; the others are chips. */
const HEADER_TABS: readonly HomeTabId[] = ['search', 'settings'];

/** The phone's way between tabs and providers. */
export function MobileTopTabBar(props: MobileTopTabBarProps) {
  const { tabs, activeTab, profiles } = props;
  const { t } = useTranslation();
  const { width, height } = useWindowFacts();
  const metrics = resolveMediaHeaderMetrics({ width, isTV: false });
  const [isMenuOpen, setMenuOpen] = useState(false);
  // The guide needs the height of a phone that lies on its side.
  const compact = activeTab === 'epg' && width > height;
  const hasChoice = profiles.length > 1;
  const toggleMenu = () => setMenuOpen((isOpen) => !isOpen);
  useHardwareBack(() => {
    setMenuOpen(false);
    return true;
  }, isMenuOpen);
  const pressTab = (tab: HomeTabId) => {
    setMenuOpen(false);
    props.onTabPress(tab);
  };

  const chips = (
    <MobileTabRow
      activeTab={activeTab}
      compact={compact}
      minHeight={compact ? COMPACT_HEIGHT : metrics.tabRailMinHeight}
      onTabPress={pressTab}
      tabs={tabs.filter(({ id }) => !HEADER_TABS.includes(id))}
    />
  );
  const actions = (
    <View style={styles.actions}>
      <AdultVisibilityAction compact={compact} />
      {tabs
        .filter(({ id }) => HEADER_TABS.includes(id))
        .map(({ id, icon, label }) => (
          <MobileHeaderAction
            key={id}
            compact={compact}
            icon={icon}
            isActive={id === activeTab}
            label={label}
            onPress={() => pressTab(id)}
          />
        ))}
      {hasChoice && (
        <MobileHeaderAction
          accessibilityExpanded={isMenuOpen}
          compact={compact}
          icon="account-circle"
          isActive={isMenuOpen}
          label={nameProviderAction(props, t)}
          onPress={toggleMenu}
        />
      )}
    </View>
  );
  return (
    <View style={[styles.bar, !compact && styles.edged]}>
      {compact ? (
        <View style={[styles.row, { minHeight: COMPACT_HEIGHT }]}>
          {chips}
          {actions}
        </View>
      ) : (
        <>
          <View
            style={[
              styles.row,
              { minHeight: metrics.minHeight, paddingHorizontal: metrics.paddingHorizontal },
            ]}
          >
            <TVTouchableOpacity
              accessibilityLabel={hasChoice ? t('a11y.switchProvider') : 'Velmora'}
              accessibilityRole={hasChoice ? 'button' : 'image'}
              accessibilityState={hasChoice ? { expanded: isMenuOpen } : undefined}
              disabled={!hasChoice}
              onPress={toggleMenu}
              style={styles.title}
            >
              <BrandMark size="mobile-header" />
              <Text
                adjustsFontSizeToFit
                minimumFontScale={0.7}
                numberOfLines={1}
                style={[
                  styles.titleText,
                  { fontSize: metrics.titleFontSize, lineHeight: metrics.titleLineHeight },
                ]}
              >
                {tabs.find(({ id }) => id === activeTab)?.label ?? ''}
              </Text>
              {hasChoice && (
                <MaterialIcon color={settingsPalette.textSecondary} name="arrow-drop-down" size={24} />
              )}
            </TVTouchableOpacity>
            {actions}
          </View>
          {chips}
        </>
      )}
      {isMenuOpen && hasChoice && (
        <ProviderDropDown
          currentProfileId={props.currentProfileId}
          isAllProvidersScope={props.isAllProvidersScope}
          onChoose={(profile) => {
            props.onProviderPress(profile);
            setMenuOpen(false);
          }}
          onClose={() => setMenuOpen(false)}
          profiles={profiles}
          top={compact ? COMPACT_HEIGHT : 58}
        />
      )}
    </View>
  );
}

function nameProviderAction(
  { profiles, currentProfileId, isAllProvidersScope }: MobileTopTabBarProps,
  t: TFunction,
): string {
  if (isAllProvidersScope) return t('a11y.provider', { name: t('providers.all') });
  const current = profiles.find(({ id }) => id === currentProfileId);
  return current
    ? t('a11y.provider', { name: getProfileDisplayName(current, profiles) })
    : t('a11y.switchProvider');
}

const styles = StyleSheet.create({
  bar: { backgroundColor: settingsPalette.surface },
  edged: { borderBottomWidth: 1, borderBottomColor: settingsPalette.divider },
  row: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
  title: { flex: 1, minWidth: 0, flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
  titleText: { flexShrink: 1, minWidth: 0, color: settingsPalette.text, fontWeight: '800' },
  actions: { flexDirection: 'row', alignItems: 'center', gap: spacing.xs },
});

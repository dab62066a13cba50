import { useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { getProfileDisplayName } from '../../../core/profiles/profileDisplayName';
import type { ProviderProfile } from '../../../core/providerProfile';
import { spacing } from '../../../core/theme/designTokens';
import { tvNavigation } from '../../../core/theme/layoutTokens';
import { TVCategoryDrawer } from '../../../tv/kit';
import { FixedList, Modal, StyleSheet, View } from '../../../ui/ui';
import { sidebarTokens } from './sidebarTokens';
import { TVSidebarItem } from './TVSidebarItem';

export interface HomeProviderPickerProps {
  visible: boolean;
  profiles: readonly ProviderProfile[];
  currentProfileId?: string;
  isAllProvidersScope: boolean;
  onClose(): void;
  /** It has closed without a choice. */
  onClosedFocusReturn(): void;
  /** Without a profile: all providers. */
  onChoose(profile?: ProviderProfile): void;
}

interface PickerRow {
  key: string;
  label: string;
  profile?: ProviderProfile;
}

export function HomeProviderPicker(props: HomeProviderPickerProps) {
  const { visible, onClose, onClosedFocusReturn } = props;
  const { t } = useTranslation();
  const hasChosen = useRef(false);
  const wasVisible = useRef(false);
  useEffect(() => {
    const hasClosed = wasVisible.current && !visible;
    wasVisible.current = visible;
    if (visible) hasChosen.current = false;
    else if (hasClosed && !hasChosen.current) onClosedFocusReturn();
  }, [visible, onClosedFocusReturn]);
  if (!visible) return null;
  const choose = (profile?: ProviderProfile) => {
    hasChosen.current = true;
    onClose();
    props.onChoose(profile);
  };
  return (
    <Modal animationType="none" onRequestClose={onClose} transparent>
      <TVCategoryDrawer
        onClose={onClose}
        title={t('providers')}
        visible
        width={tvNavigation.providerPanelWidth}
      >
        <ProviderRows {...props} onChoose={choose} />
      </TVCategoryDrawer>
    </Modal>
  );
}

function ProviderRows(props: HomeProviderPickerProps) {
  const { profiles, currentProfileId, isAllProvidersScope, onChoose } = props;
  const { t } = useTranslation();
  const [focusedKey, setFocusedKey] = useState<string | null>(null);
  const rows: PickerRow[] = profiles.map((profile) => ({
    key: profile.id,
    label: getProfileDisplayName(profile, profiles),
    profile,
  }));
  if (profiles.length > 1) rows.unshift({ key: 'all', label: t('providers.all') });
  const wantedKey = isAllProvidersScope ? 'all' : currentProfileId;
  const activeIndex = Math.max(
    0,
    rows.findIndex(({ key }) => key === wantedKey),
  );
  return (
    <FixedList
      contentContainerStyle={styles.rows}
      data={rows}
      extraData={focusedKey}
      initialScrollIndex={activeIndex}
      itemLength={sidebarTokens.rowHeight + spacing.xs}
      keyExtractor={({ key }) => key}
      renderItem={({ item, index }) => {
        const isActive = index === activeIndex;
        return (
          <View style={styles.row}>
            <TVSidebarItem
              accessibilityRole="button"
              hasTVPreferredFocus={isActive && focusedKey === null}
              icon={isActive ? 'check' : 'dns'}
              isActive={isActive}
              isFocused={focusedKey === item.key}
              label={item.label}
              onFocus={() => setFocusedKey(item.key)}
              onPress={() => onChoose(item.profile)}
              showLabel
              testID={`home-provider-option-${item.key}`}
            />
          </View>
        );
      }}
      style={styles.list}
    />
  );
}

const styles = StyleSheet.create({
  list: { flex: 1, scrollPadding: spacing.sm },
  rows: { paddingVertical: spacing.sm },
  row: { paddingHorizontal: spacing.md },
});

import { useTranslation } from 'react-i18next';
import { isTV } from '../../core/device/runtimePlatform';
import { colors } from '../../core/theme/colors';
import { radii, spacing, typography } from '../../core/theme/designTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import { TvFocusableSurface } from '../../tv/kit';
import { FOCUS_OUTLINE_REACH, MaterialIcon, StyleSheet, Text, View } from '../../ui/ui';
import { SearchInput, type SearchInputProps } from './SearchInput';

interface SearchPanelProps extends SearchInputProps {
  hasProviders: boolean;
  searchesAll: boolean;
  onToggleProviders(): void;
}

/** What is searched for, and whether with one provider or all. */
export function SearchPanel(props: SearchPanelProps) {
  const { hasProviders, searchesAll, onToggleProviders, ...input } = props;
  const { t } = useTranslation();
  const { accent, accentSoft } = useTheme();
  const color = searchesAll ? accent : colors.textDim;
  return (
    <View style={styles.panel}>
      <SearchInput {...input} />
      {hasProviders && (
        <TvFocusableSurface
          accessibilityLabel={t('search.acrossAllProviders')}
          accessibilityRole="switch"
          accessibilityState={{ checked: searchesAll }}
          lowCost
          onPress={onToggleProviders}
          selected={searchesAll}
          style={[styles.providers, searchesAll && { backgroundColor: accentSoft }]}
          variant="button"
        >
          <MaterialIcon color={color} name="public" size={20} />
          <Text numberOfLines={1} style={[styles.label, { color }]}>
            {t('search.acrossAllProviders')}
          </Text>
        </TvFocusableSurface>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  panel: {
    flexDirection: isTV ? 'row' : 'column',
    alignItems: isTV ? 'center' : 'stretch',
    gap: spacing.md,
    // In line with the hits.
    paddingHorizontal: FOCUS_OUTLINE_REACH,
  },
  providers: {
    flexDirection: 'row',
    alignItems: 'center',
    minHeight: 44,
    gap: spacing.sm,
    paddingHorizontal: spacing.lg,
    borderRadius: radii.md,
  },
  label: { ...typography.body, fontWeight: '700' },
});

import { useTranslation } from 'react-i18next';
import { isTV } from '../../core/device/runtimePlatform';
import { colors } from '../../core/theme/colors';
import { radii, spacing, targets, typography } from '../../core/theme/designTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import { TvFocusableSurface } from '../../tv/kit';
import { textSize } from '../../tv/tokens/textSize';
import { useTvPlatformMetrics } from '../../tv/tokens/useTvPlatformMetrics';
import { MaterialIcon, StyleSheet, Text, TVFocusGuideView, useWindowFacts, View } from '../../ui/ui';
import { ENTRY_OPTION_KEY } from './SettingsFocus';
import { type SettingsSubMenu, useSettingsFrame } from './SettingsFrame';
import { useRowText } from './useRowText';

interface SubMenuPanelProps {
  subMenu: SettingsSubMenu;
  /** The name of the category that it belongs to. */
  category: string;
  /** The tag of the choice that down leads to from the way back. */
  entryNode: number | undefined;
  onSelect(value: unknown): void;
  onClose(): void;
}

/** The choices of one row, in place of the rows. */
export function SubMenuPanel({ subMenu, category, entryNode, onSelect, onClose }: SubMenuPanelProps) {
  const { title, options, selectedValue } = subMenu;
  const { t } = useTranslation();
  const { accent, accentSoft } = useTheme();
  const { width, height } = useWindowFacts();
  const { typography: sizes } = useTvPlatformMetrics();
  const { getRefCallback } = useSettingsFrame();
  const isMarked = (value: unknown) => selectedValue !== undefined && value === selectedValue;
  const entry = Math.max(
    0,
    options.findIndex(({ value }) => isMarked(value)),
  );
  const back = t('settings.backToCategory', { category });
  const text = useRowText().title;
  return (
    <TVFocusGuideView style={styles.panel} trapFocusDown trapFocusLeft trapFocusRight trapFocusUp>
      <TvFocusableSurface
        accessibilityLabel={back}
        lowCost
        nextFocusDown={entryNode}
        onPress={onClose}
        style={styles.back}
        variant="row"
      >
        <Text numberOfLines={1} style={[styles.label, text]}>{`← ${back}`}</Text>
      </TvFocusableSurface>
      <Text
        accessibilityRole="header"
        style={[styles.title, isTV ? textSize(sizes.headline) : typography.title]}
      >
        {title}
      </Text>
      <View style={[styles.options, !isTV && width > height && styles.wide]}>
        {options.map(({ label, subtitle, value }, index) => {
          const selected = isMarked(value);
          return (
            <TvFocusableSurface
              key={label}
              ref={index === entry ? getRefCallback(ENTRY_OPTION_KEY) : undefined}
              accessibilityLabel={label}
              accessibilityState={{ selected }}
              lowCost
              onPress={() => onSelect(value)}
              selected={selected}
              style={[
                styles.option,
                !isTV && width > height && styles.half,
                selected && { backgroundColor: accentSoft },
              ]}
              testID={`settings-submenu-option-${index}`}
              variant="row"
            >
              <View style={styles.texts}>
                <Text numberOfLines={2} style={[styles.label, text]}>
                  {label}
                </Text>
                {subtitle ? <Text style={styles.subtitle}>{subtitle}</Text> : null}
              </View>
              {selected && <MaterialIcon color={accent} name="check" size={22} />}
            </TvFocusableSurface>
          );
        })}
      </View>
    </TVFocusGuideView>
  );
}

const styles = StyleSheet.create({
  panel: { gap: spacing.md },
  back: { alignSelf: 'flex-start', minHeight: 44, justifyContent: 'center', paddingHorizontal: spacing.lg },
  title: { color: colors.text, fontWeight: '800' },
  options: { gap: spacing.sm },
  wide: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'space-between' },
  half: { width: '48.5%' },
  option: {
    minHeight: isTV ? 54 : targets.mobile.minSize + spacing.sm,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    paddingHorizontal: spacing.lg,
    paddingVertical: spacing.sm,
    borderRadius: radii.md,
  },
  texts: { flex: 1, minWidth: 0 },
  label: { color: colors.text, fontWeight: '600' },
  subtitle: { ...typography.caption, color: colors.textDim },
});

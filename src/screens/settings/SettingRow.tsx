import type { ReactNode } from 'react';
import { isTV } from '../../core/device/runtimePlatform';
import { colors } from '../../core/theme/colors';
import { density, radii, spacing, targets, typography } from '../../core/theme/designTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import { TvFocusableSurface } from '../../tv/kit';
import { useFocusFlag } from '../../tv/surface/useFocusFlag';
import { textSize } from '../../tv/tokens/textSize';
import { useTvPlatformMetrics } from '../../tv/tokens/useTvPlatformMetrics';
import { MaterialIcon, StyleSheet, Text, TouchableOpacity, View } from '../../ui/ui';
import { rowKey } from './SettingsFocus';
import { useSettingsFrame } from './SettingsFrame';

export interface SettingRowProps {
  /** What the row is, whatever its title says: the focus finds it by this. */
  id: string;
  title: string;
  subtitle?: string;
  value: ReactNode;
  /** For those who hear the row; else they hear the title. */
  accessibilityLabel?: string;
  testID?: string;
  /** Without it the row only shows something. */
  onPress?(): void;
}

export function SettingRow(props: SettingRowProps) {
  return isTV ? <SettingsTVRow {...props} /> : <PhoneRow {...props} />;
}

function SettingsTVRow(props: SettingRowProps) {
  const { id, title, subtitle, value, accessibilityLabel = title, testID, onPress } = props;
  const { getRefCallback } = useSettingsFrame();
  const { accent } = useTheme();
  const { typography: sizes } = useTvPlatformMetrics();
  const { focused, ...focus } = useFocusFlag({});
  const content = (
    <>
      <View style={styles.texts}>
        <Text numberOfLines={2} style={[styles.title, textSize(sizes.bodyLarge)]}>
          {title}
        </Text>
        {subtitle ? (
          <Text numberOfLines={2} style={[styles.subtitle, textSize(sizes.description)]}>
            {subtitle}
          </Text>
        ) : null}
      </View>
      <View pointerEvents="none" style={styles.value}>
        {value}
        {onPress && (
          <MaterialIcon
            color={focused ? accent : colors.textMuted}
            name="chevron-right"
            size={sizes.bodyLarge + 6}
          />
        )}
      </View>
    </>
  );
  if (!onPress) return <View style={[styles.row, styles.plain]}>{content}</View>;
  return (
    <TvFocusableSurface
      ref={getRefCallback(rowKey(id))}
      accessibilityLabel={accessibilityLabel}
      {...focus}
      authoritativeFocus
      focused={focused}
      lowCost
      onPress={onPress}
      style={styles.row}
      testID={testID}
      variant="row"
    >
      {content}
    </TvFocusableSurface>
  );
}

function PhoneRow(props: SettingRowProps) {
  const { title, subtitle, value, accessibilityLabel = title, testID, onPress } = props;
  const content = (
    <>
      <View style={styles.texts}>
        <Text numberOfLines={2} style={[styles.title, typography.subtitle]}>
          {title}
        </Text>
        {subtitle ? (
          <Text numberOfLines={2} style={[styles.subtitle, typography.caption]}>
            {subtitle}
          </Text>
        ) : null}
      </View>
      <View style={styles.value}>
        {value}
        {onPress && <MaterialIcon color={colors.textMuted} name="chevron-right" size={22} />}
      </View>
    </>
  );
  const style = [styles.row, styles.plain];
  if (!onPress) return <View style={style}>{content}</View>;
  return (
    <TouchableOpacity
      accessibilityLabel={accessibilityLabel}
      accessibilityRole="button"
      onPress={onPress}
      style={style}
      testID={testID}
    >
      {content}
    </TouchableOpacity>
  );
}

const styles = StyleSheet.create({
  row: {
    minHeight: isTV ? targets.tv.minHeight : density.cozy.rowHeight,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    paddingHorizontal: spacing.lg,
    paddingVertical: spacing.sm,
  },
  plain: {
    minHeight: density.cozy.rowHeight - spacing.sm,
    borderRadius: radii.md,
    borderWidth: 1,
    borderColor: colors.borderSoft,
    backgroundColor: isTV ? 'transparent' : colors.surface,
  },
  texts: { flex: 1, minWidth: 0, gap: 2 },
  title: { color: colors.text, fontWeight: '600' },
  subtitle: { color: colors.textDim },
  value: {
    maxWidth: '40%',
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'flex-end',
    gap: spacing.xs,
  },
});

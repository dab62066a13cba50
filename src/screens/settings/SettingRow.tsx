/*
 * Draws one line of the settings: title and optional subtitle on the left, a value on the right.
 * Whether it has a press handler and which platform it runs on pick one of three shells, a
 * focusable TV surface, a phone touchable or a plain view, and all three wrap the same content. On
 * TV the row registers with the settings frame by its id, and the focus state flows down into the
 * content.
 */
import type { ReactNode } from 'react';
import { isTV } from '../../core/device/runtimePlatform';
import { colors } from '../../core/theme/colors';
import { density, radii, spacing, targets } from '../../core/theme/designTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import { TvFocusableSurface } from '../../tv/kit';
import { useFocusFlag } from '../../tv/tiles/useFocusFlag';
import { useTvPlatformMetrics } from '../../tv/tokens/useTvPlatformMetrics';
import { MaterialIcon, StyleSheet, Text, TouchableOpacity, View } from '../../ui/ui';
import { rowKey } from './SettingsFocus';
import { useSettingsFrame } from './SettingsFrame';
import { useRowText } from './useRowText';

export interface SettingRowProps {
  /** What the row is, whatever its title says: the focus finds it by this. */
  id: string;
  title: string;
  subtitle?: string;
  /**
   * Any node, placed in the right part, which takes at most 40% of the row.
   */
  value: ReactNode;
  /** For those who hear the row; else they hear the title. */
  accessibilityLabel?: string;
  testID?: string;
  /** Without it the row only shows something. */
  onPress?(): void;
}

/**
 * The press handler is tested first, so a row that just shows something is not focusable on TV and
 * takes no ref or hooks of the shells.
 */
export function SettingRow(props: SettingRowProps) {
  if (props.onPress) return isTV ? <SettingsTVRow {...props} /> : <PhoneRow {...props} />;
  return (
    <View style={[styles.row, styles.plain]}>
      <RowContent {...props} />
    </View>
  );
}

/**
 * The frame keeps the ref under the key of the id, so the id must differ from those of other rows
 * shown with it.
 */
function SettingsTVRow(props: SettingRowProps) {
  const { id, title, accessibilityLabel = title, testID, onPress } = props;
  const { getRefCallback } = useSettingsFrame();
  // Held here rather than in the content because both the surface and the chevron need it.
  const { focused, ...focus } = useFocusFlag({});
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
      <RowContent {...props} isFocused={focused} />
    </TvFocusableSurface>
  );
}

/**
 * Uses no ref: the id plays a part in the TV row alone.
 */
function PhoneRow(props: SettingRowProps) {
  const { title, accessibilityLabel = title, testID, onPress } = props;
  return (
    <TouchableOpacity
      accessibilityLabel={accessibilityLabel}
      accessibilityRole="button"
      onPress={onPress}
      style={[styles.row, styles.plain]}
      testID={testID}
    >
      <RowContent {...props} />
    </TouchableOpacity>
  );
}

interface RowContentProps extends SettingRowProps {
  /**
   * Set by the TV row; elsewhere it is undefined and the chevron keeps its muted colour.
   */
  isFocused?: boolean;
}

/**
 * The chevron marks a row that can be pressed, so it hangs on onPress. The subtitle uses a ternary
 * with null because an empty string left by && would be rendered outside a Text, which React
 * Native does not allow. On TV the right part ignores pointers, so the row stays the one target.
 */
function RowContent({ title, subtitle, value, onPress, isFocused }: RowContentProps) {
  const { accent } = useTheme();
  const { typography: sizes } = useTvPlatformMetrics();
  const text = useRowText();
  return (
    <>
      <View style={styles.texts}>
        <Text numberOfLines={2} style={[styles.title, text.title]}>
          {title}
        </Text>
        {subtitle ? (
          <Text numberOfLines={isTV ? 2 : undefined} style={[styles.subtitle, text.subtitle]}>
            {subtitle}
          </Text>
        ) : null}
      </View>
      <View pointerEvents={isTV ? 'none' : undefined} style={styles.value}>
        {value}
        {onPress && (
          <MaterialIcon
            color={isFocused ? accent : colors.textMuted}
            name="chevron-right"
            size={isTV ? sizes.bodyLarge + 6 : 22}
          />
        )}
      </View>
    </>
  );
}

/**
 * plain comes after row in the style arrays, so its minHeight wins: the cozy row height less
 * spacing.sm. The TV row that can be pressed uses row alone and leaves border and background to
 * the surface. In texts, minWidth 0 lets long titles wrap instead of pushing the value out.
 */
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

import type { ReactNode, Ref } from 'react';
import { isTV } from '../../core/device/runtimePlatform';
import { colors } from '../../core/theme/colors';
import { spacing } from '../../core/theme/designTokens';
import { TvFocusableSurface, type TvFocusableSurfaceProps } from '../../tv/tiles/TvFocusableSurface';
import { textSize } from '../../tv/tokens/textSize';
import { useTvPlatformMetrics } from '../../tv/tokens/useTvPlatformMetrics';
import { MaterialIcon, type MaterialIconName, StyleSheet, Text, type TvElement, View } from '../../ui/ui';

export interface CollectionHeaderProps {
  title: string;
  subtitle: string;
  /** The controls. */
  children: ReactNode;
}

/** Above the grid: the name of the tab, the item that has the focus, and what can be done with the whole list. */
export function CollectionHeader({ title, subtitle, children }: CollectionHeaderProps) {
  const { layout, typography } = useTvPlatformMetrics();
  return (
    <View style={[styles.header, { paddingHorizontal: layout.contentGutter }]}>
      <View style={styles.texts}>
        <Text numberOfLines={1} style={[styles.title, textSize(isTV ? typography.section : 20, 4)]}>
          {title}
        </Text>
        <Text numberOfLines={1} style={[styles.subtitle, textSize(isTV ? typography.caption : 14, 4)]}>
          {subtitle}
        </Text>
      </View>
      {children}
    </View>
  );
}

interface HeaderButtonProps
  extends Pick<TvFocusableSurfaceProps, 'accessibilityRole' | 'selected' | 'onFocus' | 'onPress'> {
  ref?: Ref<TvElement>;
  label: string;
  accessibilityLabel?: string;
  icon?: MaterialIconName;
  isDimmed?: boolean;
}

export function HeaderButton({ label, icon, isDimmed, ...surface }: HeaderButtonProps) {
  const { typography } = useTvPlatformMetrics();
  const color = isDimmed ? colors.textDim : colors.text;
  return (
    <TvFocusableSurface
      accessibilityLabel={label}
      {...surface}
      accessibilityState={{ selected: surface.selected }}
      lowCost
      motion="none"
      style={styles.button}
      variant="button"
    >
      {icon && <MaterialIcon color={color} name={icon} size={18} />}
      <Text numberOfLines={1} style={[styles.label, textSize(isTV ? typography.actionLabel : 14), { color }]}>
        {label}
      </Text>
    </TvFocusableSurface>
  );
}

/** Of the texts: some twenty letters. Where the controls leave less, as beside the open sidebar, they stand below. */
const LEAST_WIDTH = 112;

const styles = StyleSheet.create({
  header: {
    flexDirection: isTV ? 'row' : 'column',
    flexWrap: isTV ? 'wrap' : 'nowrap',
    alignItems: isTV ? 'center' : 'stretch',
    columnGap: spacing.md,
    rowGap: isTV ? 0 : spacing.md,
    paddingTop: spacing.sm,
  },
  texts: { flexGrow: 1, flexShrink: 1, flexBasis: isTV ? LEAST_WIDTH : 'auto', minWidth: 0 },
  title: { color: colors.text, fontWeight: '800' },
  subtitle: { color: colors.textMuted },
  button: {
    flexDirection: 'row',
    gap: spacing.sm,
    minHeight: isTV ? 40 : 44,
    paddingHorizontal: spacing.md,
  },
  label: { fontWeight: '700' },
});

import { memo, type Ref, useState } from 'react';
import { isTV } from '../../core/device/runtimePlatform';
import { formatNumber } from '../../core/i18n/formatNumber';
import { translationService } from '../../core/i18n/translationService';
import { colors as themeColors } from '../../core/theme/colors';
import { radii, spacing } from '../../core/theme/designTokens';
import { MaterialIcon, StyleSheet, Text, type TvElement, type TvFocusProps, View } from '../../ui/ui';
import { TVTouchableOpacity } from '../tiles/TVTouchableOpacity';
import { TvFocusableSurface } from '../tiles/TvFocusableSurface';
import { useFocusFlag } from '../tiles/useFocusFlag';
import type { MediaCategoryMetrics } from './mediaCategoryMetrics';
import { type MediaCategoryPalette, useMediaCategoryLook } from './useMediaCategoryLook';

export interface MediaCategoryRowProps
  extends Pick<TvFocusProps, 'hasTVPreferredFocus' | 'nextFocusUp' | 'nextFocusDown' | 'nextFocusRight'> {
  ref?: Ref<TvElement>;
  title: string;
  count?: number;
  isSelected?: boolean;
  isAdult?: boolean;
  colors?: MediaCategoryPalette;
  metrics?: MediaCategoryMetrics;
  accessibilityLabel?: string;
  /** Given: the caller follows the focus itself. */
  focused?: boolean;
  isTVFocusDisabled?: boolean;
  onPress?(): void;
  onLongPress?(): void;
  onFocus?(): void;
  onBlur?(): void;
}

/** One entry of a category pane. */
export const MediaCategoryRow = memo(function MediaCategoryRow(props: MediaCategoryRowProps) {
  const { title, count, isSelected = false, isAdult = false, isTVFocusDisabled = false } = props;
  const { onPress, onLongPress, onFocus, onBlur } = props;
  const { palette, metrics } = useMediaCategoryLook(props);
  const own = useFocusFlag(
    { onFocus: () => onFocus?.(), onBlur: () => onBlur?.() },
    props.focused === undefined,
  );
  const [isPressed, setPressed] = useState(false);
  const focused = props.focused ?? own.focused;
  const isHighlighted = focused || (isSelected && !isTV);
  const isLit = isHighlighted || isSelected;

  const element = {
    ref: props.ref,
    accessibilityLabel: props.accessibilityLabel ?? title,
    accessibilityRole: 'tab',
    accessibilityState: { selected: isSelected },
    onPress,
    onLongPress,
    onFocus: own.onFocus,
    onBlur: own.onBlur,
  } as const;
  const rowStyle = [
    styles.row,
    {
      [isTV ? 'height' : 'minHeight']: metrics.rowHeight,
      marginHorizontal: metrics.rowHorizontalInset,
      marginBottom: metrics.rowGap,
      paddingHorizontal: metrics.rowPaddingHorizontal,
      paddingVertical: metrics.rowPaddingVertical,
      borderRadius: metrics.rowRadius,
      borderWidth: metrics.focusRingWidth,
      borderColor: focused ? palette.accent : palette.border,
      backgroundColor: isHighlighted || isPressed ? palette.accentSoft : palette.surface,
    },
  ];
  const edge = { width: Math.max(3, metrics.focusRingWidth), backgroundColor: palette.accent };
  const content = (
    <>
      {isLit && <View style={[styles.edge, edge]} />}
      <Text
        numberOfLines={isTV ? 2 : 1}
        style={[
          styles.title,
          { fontSize: metrics.titleFontSize, lineHeight: metrics.titleLineHeight },
          isLit ? { color: palette.text, fontWeight: '800' } : { color: palette.textDim, fontWeight: '600' },
        ]}
      >
        {title}
      </Text>
      {isAdult && <MaterialIcon name="visibility-off" color={palette.accent} size={15} />}
      {count !== undefined && (
        <CountBadge
          count={count}
          isHighlighted={isHighlighted}
          isSelected={isSelected}
          metrics={metrics}
          palette={palette}
        />
      )}
    </>
  );
  if (!isTV) {
    return (
      <TVTouchableOpacity
        {...element}
        activeOpacity={0.82}
        onPressIn={() => setPressed(true)}
        onPressOut={() => setPressed(false)}
        style={rowStyle}
      >
        {content}
      </TVTouchableOpacity>
    );
  }
  return (
    <TvFocusableSurface
      {...element}
      authoritativeFocus
      focusable={!isTVFocusDisabled}
      focused={focused}
      hasTVPreferredFocus={props.hasTVPreferredFocus}
      isTVSelectable={!isTVFocusDisabled}
      motion="none"
      nextFocusDown={props.nextFocusDown}
      nextFocusRight={props.nextFocusRight}
      nextFocusUp={props.nextFocusUp}
      selected={isSelected}
      style={rowStyle}
      variant="row"
    >
      {content}
    </TvFocusableSurface>
  );
});

interface CountBadgeProps {
  count: number;
  isHighlighted: boolean;
  isSelected: boolean;
  metrics: MediaCategoryMetrics;
  palette: Required<MediaCategoryPalette>;
}

function CountBadge({ count, isHighlighted, isSelected, metrics, palette }: CountBadgeProps) {
  const look = isHighlighted
    ? { color: palette.accentText, backgroundColor: palette.accent, borderColor: palette.accent }
    : {
        color: isSelected ? palette.accent : palette.textMuted,
        backgroundColor: themeColors.overlayControlSoft,
        borderColor: isSelected ? palette.accentSoft : palette.border,
      };
  const { color, ...badge } = look;
  return (
    <View style={[styles.badge, { minWidth: metrics.countMinWidth }, badge]}>
      <Text numberOfLines={1} style={[styles.count, { color }]}>
        {formatNumber(count, translationService.language)}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
  edge: { position: 'absolute', top: '22%', bottom: '22%', left: 0, borderRadius: 2 },
  title: { flex: 1, minWidth: 0, letterSpacing: 0 },
  badge: {
    minHeight: 22,
    flexShrink: 0,
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: 8,
    paddingVertical: 2,
    borderRadius: radii.pill,
    borderWidth: 1,
  },
  count: { fontSize: 11, lineHeight: 15, fontWeight: '800' },
});

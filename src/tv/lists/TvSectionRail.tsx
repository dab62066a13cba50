/*
 * Stacks a header row and a content box, with measures from the platform metrics. Title and
 * subtitle stand in a column that takes the free width, and the action follows them. Sizes that
 * depend on the device are worked out on each render and laid over the static styles.
 */
import type { ReactNode } from 'react';
import { colors } from '../../core/theme/colors';
import { spacing } from '../../core/theme/designTokens';
import { type StyleProp, StyleSheet, Text, View, type ViewProps, type ViewStyle } from '../../ui/ui';
import { OptionalText } from '../tiles/OptionalText';
import { textSize } from '../tokens/textSize';
import { useTvPlatformMetrics } from '../tokens/useTvPlatformMetrics';

export interface TvSectionRailProps {
  title: string;
  subtitle?: string;
  /** At the end of the header. */
  action?: ReactNode;
  children?: ReactNode;
  /** In place of missing children. */
  empty?: ReactNode;
  style?: StyleProp<ViewStyle>;
  contentStyle?: StyleProp<ViewStyle>;
  onLayout?: ViewProps['onLayout'];
}

/** A part of a screen with its title. */
export function TvSectionRail(props: TvSectionRailProps) {
  const { densityProfile, layout, typography } = useTvPlatformMetrics();
  // Compact density tightens the header's height, bottom margin and gap; the gutter and the
  // section gap come from the metrics as they are.
  const isCompact = densityProfile === 'androidTvCompact';
  const header = {
    minHeight: isCompact ? 34 : 44,
    paddingHorizontal: layout.contentGutter,
    marginBottom: isCompact ? spacing.sm : spacing.md,
    gap: isCompact ? spacing.md : spacing.xl,
  };
  // The caller's style comes after the section gap, so it can replace the top margin. The empty
  // content stands in only for null or undefined children: an empty array or false counts as
  // children and leaves the box blank.
  return (
    <View onLayout={props.onLayout} style={[{ marginTop: layout.sectionGap }, props.style]}>
      <View style={[styles.header, header]}>
        <View style={styles.titles}>
          <Text numberOfLines={1} style={[styles.title, textSize(typography.section)]}>
            {props.title}
          </Text>
          <OptionalText numberOfLines={1} style={[styles.subtitle, textSize(typography.caption, 4)]}>
            {props.subtitle}
          </OptionalText>
        </View>
        {props.action}
      </View>
      <View style={props.contentStyle}>{props.children ?? props.empty}</View>
    </View>
  );
}

/**
 * A minWidth of 0 lets the title column become narrower than its text, so a long title is cut
 * short instead of pushing the action out.
 */
const styles = StyleSheet.create({
  header: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between' },
  titles: { flex: 1, minWidth: 0 },
  title: { color: colors.text, fontWeight: '900' },
  subtitle: { marginTop: spacing.xs, color: colors.textMuted },
});

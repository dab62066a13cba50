/*
 * Frames a TV screen with a background, edge padding, an optional header, an optional hero and a
 * body that takes the remaining height. Whenever something inside receives focus, its native tag
 * is written to the shared focus memory, from where it can be read after focus has left the
 * screen.
 */
import type { ReactNode } from 'react';
import { colors } from '../../core/theme/colors';
import { type StyleProp, StyleSheet, Text, tagOf, useWindowFacts, View, type ViewStyle } from '../../ui/ui';
import { rememberTvBrowseNativeFocusTarget } from '../focus/rememberTvFocus';
import { getTvFocusMemory } from '../focus/TvFocusMemory';
import { tvMetroTheme } from '../tokens/tvMetroTheme';
import { useTvPlatformMetrics } from '../tokens/useTvPlatformMetrics';

export interface TvScreenShellProps {
  children?: ReactNode;
  title?: string;
  subtitle?: string;
  /** Between header and body. */
  hero?: ReactNode;
  style?: StyleProp<ViewStyle>;
  contentStyle?: StyleProp<ViewStyle>;
  bodyStyle?: StyleProp<ViewStyle>;
  backgroundColor?: string;
  /** Keeps the content clear of what a television may cut off at its edges. */
  overscanSafe?: boolean;
}

/**
 * Stands outside the component because it needs nothing from a render; it fetches the memory anew
 * at each focus event.
 */
const rememberFocus = ({ target }: { target: unknown }) =>
  rememberTvBrowseNativeFocusTarget(getTvFocusMemory(), tagOf(target));

/** The frame of a TV screen. The mini player gives focus back to what had it last inside. */
export function TvScreenShell(props: TvScreenShellProps) {
  const { title, subtitle, hero, overscanSafe = true } = props;
  const { backgroundColor = tvMetroTheme.colors.background } = props;
  const { insets } = useWindowFacts();
  const { layout } = useTvPlatformMetrics();
  // Takes the larger of the two and not their sum: with a safe area padding of 16, an inset of 0
  // gives 16 and an inset of 40 gives 40.
  const clearOf = (inset: number) => Math.max(inset, layout.safeAreaPadding);
  // Becomes false when `overscanSafe` is off, which a style array ignores, so the content then
  // reaches the edges.
  const padding = overscanSafe && {
    paddingTop: clearOf(insets.top),
    paddingBottom: clearOf(insets.bottom),
    paddingLeft: clearOf(insets.left),
    paddingRight: clearOf(insets.right),
  };
  // The capture phase lets the frame see the focus events of its descendants before their own
  // handlers run. The background is on the outer view and the padding on the inner one, so the
  // colour still fills the edges that the content avoids.
  return (
    <View onFocusCapture={rememberFocus} style={[styles.frame, { backgroundColor }, props.style]}>
      <View style={[styles.content, padding, props.contentStyle]}>
        {title || subtitle ? <ScreenHeader title={title} subtitle={subtitle} /> : null}
        {hero && <View style={{ minHeight: layout.heroHeight }}>{hero}</View>}
        <View style={[styles.content, props.bodyStyle]}>{props.children}</View>
      </View>
    </View>
  );
}

/**
 * Rendered when at least one of the two texts is there, so each is checked again; the bottom
 * alignment keeps a lone text next to the dividing line.
 */
function ScreenHeader({ title, subtitle }: Pick<TvScreenShellProps, 'title' | 'subtitle'>) {
  const { densityProfile, layout, typography } = useTvPlatformMetrics();
  const isCompact = densityProfile === 'androidTvCompact';
  const place = {
    minHeight: layout.headerHeight,
    paddingBottom: isCompact ? tvMetroTheme.spacing.xs : tvMetroTheme.spacing.sm,
  };
  // The line height grows with the font, so a size of 20 gets lines of 25.
  const size = (fontSize: number) => ({ fontSize, lineHeight: fontSize + 5 });
  return (
    <View style={[styles.header, place]}>
      {title ? (
        <Text adjustsFontSizeToFit numberOfLines={1} style={[styles.title, size(typography.headline)]}>
          {title}
        </Text>
      ) : null}
      {subtitle ? (
        <Text numberOfLines={1} style={[styles.subtitle, size(typography.meta)]}>
          {subtitle}
        </Text>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  frame: { flex: 1 },
  content: { flex: 1 },
  header: { justifyContent: 'flex-end', borderBottomWidth: 1, borderBottomColor: colors.borderSoft },
  title: { color: colors.text, fontWeight: '900' },
  subtitle: { color: colors.textMuted, fontWeight: '600', marginTop: 4 },
});

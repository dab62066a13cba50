/*
 * Draws a tile with free content above a title and an optional subtitle, inside a focusable
 * surface. Its sizes, colours and letters come from the constant theme, so they do not follow the
 * window; only `width`, `height` and the passed styles change them for a single tile.
 */
import type { ReactNode } from 'react';
import { type StyleProp, StyleSheet, Text, type TextStyle, View } from '../../ui/ui';
import { textSize } from '../tokens/textSize';
import { tvMetroTheme } from '../tokens/tvMetroTheme';
import { OptionalText } from './OptionalText';
import { TvFocusableSurface, type TvFocusableSurfaceProps } from './TvFocusableSurface';

const { colors, focus, spacing, tile, typography } = tvMetroTheme;

/**
 * There is no `accessibilityLabel` to pass, since the tile builds it from its captions. The focus
 * handlers are declared anew without an event.
 */
export type TvMetroTileProps = Pick<
  TvFocusableSurfaceProps,
  'ref' | 'selected' | 'disabled' | 'hasTVPreferredFocus' | 'style' | 'onPress'
> & {
  title: string;
  subtitle?: string;
  width?: number;
  height?: number;
  titleStyle?: StyleProp<TextStyle>;
  /** Above the captions. */
  children?: ReactNode;
  onFocus?(): void;
  onBlur?(): void;
};

/**
 * Without a size it takes that of a channel tile.
 */
export function TvMetroTile({
  title,
  subtitle,
  width = tile.channelWidth,
  height = tile.channelHeight,
  style,
  titleStyle,
  children,
  onFocus,
  onBlur,
  ...surface
}: TvMetroTileProps) {
  // The label follows the spread: "News" with the subtitle "Live" is read as "News. Live", and
  // without a subtitle as "News". The small wrappers keep the focus event from reaching handlers
  // that declare none.
  return (
    <TvFocusableSurface
      {...surface}
      accessibilityLabel={subtitle ? `${title}. ${subtitle}` : title}
      onBlur={() => onBlur?.()}
      onFocus={() => onFocus?.()}
      style={[styles.tile, { width, height }, style]}
    >
      <View style={styles.body}>
        {children}
        <Text numberOfLines={2} style={[styles.title, titleStyle]}>
          {title}
        </Text>
        <OptionalText numberOfLines={1} style={styles.subtitle}>
          {subtitle}
        </OptionalText>
      </View>
    </TvFocusableSurface>
  );
}

/**
 * `flex-end` pushes the captions to the lower edge, whatever the height of the children above
 * them.
 */
const styles = StyleSheet.create({
  tile: { borderRadius: tile.radius, borderWidth: focus.ringWidth },
  body: { flex: 1, justifyContent: 'flex-end', paddingHorizontal: spacing.md, paddingVertical: spacing.xs },
  title: { ...textSize(typography.tileTitle), color: colors.text, fontWeight: '800' },
  subtitle: { ...textSize(typography.meta), marginTop: 4, color: colors.textMuted, fontWeight: '600' },
});

/*
 * Stacks a picture, two colour layers and the content in one frame. The picture and the layers
 * fill the frame absolutely, so only the content takes part in the layout, and the order of the
 * elements decides what is painted over what.
 */
import type { ReactNode } from 'react';
import { characterLogo } from '../../core/brand/pictures';
import { type StyleProp, StyleSheet, View, type ViewStyle } from '../../ui/ui';
import { AppImageBackground } from '../tiles/AppImageBackground';
import { tvMetroTheme } from '../tokens/tvMetroTheme';

export interface TvCinematicBackdropProps {
  imageUri?: string | null;
  children?: ReactNode;
  style?: StyleProp<ViewStyle>;
  contentStyle?: StyleProp<ViewStyle>;
  /** False where focused content may reach over the edge. */
  clipContent?: boolean;
}

/** A picture, dimmed so that text on it can be read. */
export function TvCinematicBackdrop(props: TvCinematicBackdropProps) {
  // The default also applies when a wrapper passes `clipContent` on as undefined, as
  // TvCinematicHero does when its caller leaves it out. Only an explicit false drops the overflow
  // rule.
  const { imageUri, children, style, contentStyle, clipContent = true } = props;
  return (
    <View style={[styles.frame, clipContent && styles.clipped, style]}>
      <AppImageBackground
        fallbackSource={characterLogo}
        style={StyleSheet.absoluteFill}
        imageStyle={styles.image}
        uri={imageUri}
      />
      <View style={[StyleSheet.absoluteFill, styles.tint]} />
      <View style={[StyleSheet.absoluteFill, styles.shade]} />
      <View style={[styles.content, contentStyle]}>{children}</View>
    </View>
  );
}

const styles = StyleSheet.create({
  frame: { backgroundColor: tvMetroTheme.colors.surfaceHero },
  clipped: { overflow: 'hidden' },
  image: { opacity: 0.56 },
  tint: { backgroundColor: tvMetroTheme.colors.surfaceHero },
  shade: { backgroundColor: tvMetroTheme.hero.scrimColor, opacity: 0.54 },
  content: { flex: 1 },
});

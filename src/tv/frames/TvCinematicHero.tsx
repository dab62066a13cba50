/*
 * Builds a banner with texts and buttons on the left and a poster on the right, over a dimmed
 * backdrop. Spacing, type sizes and the minimum height come from the platform metrics, the
 * eyebrow's colour from the current theme. A compact density profile gets a smaller poster and
 * fewer lines of description, so the same props fit a smaller layout.
 */
import type { ReactNode } from 'react';
import { characterLogo } from '../../core/brand/pictures';
import { colors } from '../../core/theme/colors';
import { typography as baseTypography, spacing } from '../../core/theme/designTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import { StyleSheet, Text, View } from '../../ui/ui';
import { AppImage } from '../tiles/AppImage';
import { OptionalText } from '../tiles/OptionalText';
import { textSize } from '../tokens/textSize';
import { tvMetroTheme } from '../tokens/tvMetroTheme';
import { useTvPlatformMetrics } from '../tokens/useTvPlatformMetrics';
import { TvCinematicBackdrop, type TvCinematicBackdropProps } from './TvCinematicBackdrop';

export type TvCinematicHeroProps = Pick<TvCinematicBackdropProps, 'style' | 'clipContent'> & {
  eyebrow?: string;
  title: string;
  meta?: string;
  description?: string;
  /** A row of buttons. */
  actions?: ReactNode;
  backdropUri?: string | null;
  posterUri?: string | null;
};

/** The banner at the top of a screen. */
export function TvCinematicHero(props: TvCinematicHeroProps) {
  // `clipContent` is passed on untouched, so the backdrop's own default decides when it is
  // undefined.
  const { posterUri, clipContent } = props;
  const { accent } = useTheme();
  const { densityProfile, layout, tile, typography } = useTvPlatformMetrics();
  const isCompact = densityProfile === 'androidTvCompact';
  // One section gap serves as vertical padding and as the space between texts and poster; it sits
  // on the row, so the backdrop picture still reaches the banner's edges.
  const place = {
    paddingHorizontal: layout.contentGutter,
    paddingVertical: layout.sectionGap,
    gap: layout.sectionGap,
  };
  // Both sizes keep the ratio 2:3, as 104 × 1.5 = 156 and 134 × 1.5 = 201. Change width and height
  // together, or posters will be cropped differently in the two profiles.
  const poster = isCompact ? { width: 104, height: 156 } : { width: 134, height: 201 };
  // The backdrop falls back to the poster with `||`, so an empty address counts as missing just
  // like null. With neither, the backdrop gets no address and is left with its fallback logo. The
  // caller's style comes after the minimum height and can replace it.
  return (
    <TvCinematicBackdrop
      clipContent={clipContent}
      imageUri={props.backdropUri || posterUri}
      style={[styles.hero, { minHeight: layout.heroHeight }, props.style]}
    >
      <View style={[styles.row, place]}>
        <View style={styles.texts}>
          <OptionalText numberOfLines={1} style={[styles.eyebrow, { color: accent }]}>
            {props.eyebrow}
          </OptionalText>
          <Text numberOfLines={2} style={[styles.title, textSize(typography.display, isCompact ? 5 : 6)]}>
            {props.title}
          </Text>
          <OptionalText numberOfLines={1} style={[styles.meta, textSize(typography.metadata)]}>
            {props.meta}
          </OptionalText>
          <OptionalText
            numberOfLines={isCompact ? 2 : 3}
            style={[styles.description, textSize(typography.description, 7)]}
          >
            {props.description}
          </OptionalText>
          {props.actions && <View style={styles.actions}>{props.actions}</View>}
        </View>
        <View style={[styles.poster, poster, { borderRadius: tile.radius }]}>
          {posterUri ? (
            <AppImage fallbackSource={characterLogo} style={StyleSheet.absoluteFill} uri={posterUri} />
          ) : (
            <AppImage contentFit="contain" source={characterLogo} style={styles.noPoster} />
          )}
        </View>
      </View>
    </TvCinematicBackdrop>
  );
}

/**
 * In `texts`, `minWidth: 0` lets the column shrink below the width of its content, so long lines
 * are cut instead of pushing the poster out. Once the column reaches its maximum width,
 * `space-between` on the row keeps the poster at the far edge.
 */
const styles = StyleSheet.create({
  hero: { borderBottomWidth: 1, borderBottomColor: colors.borderSoft },
  row: { flex: 1, flexDirection: 'row', alignItems: 'flex-end', justifyContent: 'space-between' },
  texts: { flex: 1, minWidth: 0, maxWidth: tvMetroTheme.hero.maxTextWidth },
  eyebrow: { ...baseTypography.eyebrow, marginBottom: spacing.sm },
  // A title in Hebrew or Arabic would otherwise stand apart from its buttons.
  title: { color: colors.text, fontWeight: '900', letterSpacing: 0, textAlign: 'left' },
  meta: { marginTop: spacing.md, color: colors.textDim, fontWeight: '800' },
  description: { marginTop: spacing.md, color: colors.textDim, fontWeight: '500' },
  actions: { flexDirection: 'row', alignItems: 'center', gap: spacing.md, marginTop: spacing.xl },
  poster: {
    alignItems: 'center',
    justifyContent: 'center',
    overflow: 'hidden',
    borderWidth: 1,
    borderColor: colors.borderSoft,
    backgroundColor: tvMetroTheme.colors.surfaceAlt,
  },
  noPoster: { width: '72%', height: '72%', opacity: 0.72 },
});

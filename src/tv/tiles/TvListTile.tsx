/*
 * Draws one library tile: a focusable surface with artwork on top and a title with an optional
 * subtitle below. Sizes come partly from the caller (width, height, image height) and partly from
 * the platform metrics, and the artwork box is worked out from both. Placeholder, image, badges,
 * provider label and progress pill are stacked in that box in drawing order, so later ones lie
 * over earlier ones. The only state is the address of the picture that failed last, which decides
 * whether a channel logo still counts as one.
 */
import { type ReactNode, useState } from 'react';
import { isTV } from '../../core/device/runtimePlatform';
import { stripCatalogDisplayPrefix } from '../../core/displayText/stripCatalogDisplayPrefix';
import { withAlpha } from '../../core/theme/colorContrast';
import { colors } from '../../core/theme/colors';
import { posters, radii, spacing } from '../../core/theme/designTokens';
import { type ContentFit, MaterialIcon, type MaterialIconName, StyleSheet, Text, View } from '../../ui/ui';
import { textSize } from '../tokens/textSize';
import { useTvPlatformMetrics } from '../tokens/useTvPlatformMetrics';
import { AppImage } from './AppImage';
import { OptionalText } from './OptionalText';
import { ProgressPill } from './ProgressPill';
import { senderLogoStyle } from './senderLogoStyle';
import { TvFocusableSurface, type TvFocusableSurfaceProps } from './TvFocusableSurface';

/**
 * Focus links, handlers and `ref` go straight through to the surface. The tile sets `variant`,
 * `motion`, `lowCost` and `isTVSelectable` itself, so they are left out here and a caller cannot
 * pass them.
 */
export type TvListTileProps = Pick<
  TvFocusableSurfaceProps,
  | 'ref'
  | 'focused'
  | 'selected'
  | 'hasTVPreferredFocus'
  | 'nextFocusLeft'
  | 'nextFocusRight'
  | 'nextFocusUp'
  | 'nextFocusDown'
  | 'accessibilityLabel'
  | 'style'
  | 'onPress'
  | 'onLongPress'
  | 'onFocus'
  | 'onBlur'
> & {
  title: string;
  subtitle?: string;
  /** On a small television there is room for one only where it says what is on. */
  showSubtitleOnCompact?: boolean;
  imageUri?: string;
  imageFit?: ContentFit;
  /** In place of missing artwork; "tv" stands for a channel, whose logo needs no plate. */
  iconName?: MaterialIconName;
  /**
   * Outer width, with the focus ring and the margins of the artwork inside it.
   */
  width: number;
  height: number;
  /**
   * Taken as it is when smaller than `width`; otherwise it is an upper limit, and the poster
   * proportions may make the artwork lower.
   */
  imageHeight: number;
  /**
   * `color` fills the badge and `foreground` colours the icon on it.
   */
  typeBadge?: { iconName: MaterialIconName; color: string; foreground: string };
  /**
   * With a `color`, icon, border and a faint fill share it; without one the badge takes the
   * neutral overlay colours.
   */
  statusBadge?: { iconName: MaterialIconName; color?: string };
  providerName?: string;
  /** In percent. */
  progress?: number;
};

/** The tile of everything in the library: artwork, how far it has been watched, and its name. */
export function TvListTile({
  title,
  subtitle,
  showSubtitleOnCompact = false,
  imageUri,
  imageFit = 'cover',
  iconName = 'movie',
  width,
  height,
  imageHeight,
  typeBadge,
  statusBadge,
  providerName,
  progress = 0,
  style,
  ...surface
}: TvListTileProps) {
  const { densityProfile, tile, typography, focus } = useTvPlatformMetrics();
  const isCompact = densityProfile === 'androidTvCompact';
  // Keeps the address and not a yes or no: when `imageUri` changes, the comparison below fails by
  // itself and the new picture gets its chance without a reset.
  const [failedUri, setFailedUri] = useState<string>();
  // A logo goes without placeholder and background. Once its address has failed this turns false,
  // and the "tv" icon on its plate takes the empty place.
  const isLogo = iconName === 'tv' && Boolean(imageUri) && failedUri !== imageUri;
  const margin = isCompact ? spacing.xs : spacing.sm;
  // The ring is a border inside `width`, so both its sides and both margins come off. With a width
  // of 92, a ring of 2 and a margin of 4 this leaves 80. A very narrow tile ends at 0, not below.
  const artworkWidth = Math.max(0, width - 2 * focus.ringWidth - 2 * margin);
  // Landscape artwork keeps the height it was given. Square or upright artwork is cut to the
  // poster proportions of the width that is left, so that a narrowed poster does not become too
  // tall for its picture.
  const artworkHeight =
    imageHeight < width ? imageHeight : Math.min(imageHeight, (artworkWidth * posters.sm.h) / posters.sm.w);
  // Phones take the other sizes of a large television, whose letters leave no room for a name.
  const titleSize = !isTV ? 15 : isCompact ? typography.bodyLarge : typography.tileTitle;
  // An empty subtitle counts as none. The result also decides how many lines the title may take,
  // so the two must stay in step.
  const showsSubtitle = Boolean(subtitle) && (!isCompact || showSubtitleOnCompact);
  // `surface` is spread first so that the fixed props after it win, while the caller's `style`
  // comes after the tile's own size and can override it. The title gets two lines where no
  // subtitle is shown, and on "appleTv" even with one. Progress of 0 or less draws no pill, and
  // anything above 100 is held at a full one: 45 becomes 0.45, 130 becomes 1.
  return (
    <TvFocusableSurface
      {...surface}
      isTVSelectable={isTV}
      lowCost
      motion="none"
      style={[{ width, height, borderWidth: focus.ringWidth }, style]}
      variant="poster"
    >
      <View
        style={[
          styles.artwork,
          { margin, marginBottom: 0, height: artworkHeight, borderRadius: tile.radius },
          isLogo && senderLogoStyle,
        ]}
      >
        {!isLogo && <Placeholder iconName={iconName} isCompact={isCompact} />}
        {imageUri ? (
          <AppImage
            allowDownscaling
            contentFit={imageFit}
            onError={() => setFailedUri(imageUri)}
            style={StyleSheet.absoluteFill}
            uri={imageUri}
          />
        ) : null}
        {typeBadge && (
          <Badge isCompact={isCompact} side="left" style={{ backgroundColor: typeBadge.color }}>
            <MaterialIcon color={typeBadge.foreground} name={typeBadge.iconName} size={isCompact ? 12 : 16} />
          </Badge>
        )}
        {statusBadge && (
          <Badge isCompact={isCompact} side="right" style={statusLook(statusBadge.color)}>
            <MaterialIcon
              color={statusBadge.color ?? colors.text}
              name={statusBadge.iconName}
              size={isCompact ? 12 : 16}
            />
          </Badge>
        )}
        {providerName ? (
          <View style={[styles.provider, providerPlace(isCompact, statusBadge !== undefined)]}>
            <Text
              numberOfLines={1}
              style={[styles.providerName, textSize(isCompact ? typography.meta : typography.caption)]}
            >
              {providerName}
            </Text>
          </View>
        ) : null}
        {progress > 0 && <ProgressPill progress={Math.min(1, progress / 100)} style={styles.progress} />}
      </View>
      <View style={[styles.texts, { paddingHorizontal: margin }]}>
        <Text
          numberOfLines={showsSubtitle && densityProfile !== 'appleTv' ? 1 : 2}
          style={[styles.title, textSize(titleSize, 4)]}
        >
          {stripCatalogDisplayPrefix(title)}
        </Text>
        <OptionalText
          numberOfLines={1}
          style={[
            styles.subtitle,
            textSize(isTV ? typography.caption : 13, 4),
            { marginTop: isCompact ? 2 : spacing.xs },
          ]}
        >
          {showsSubtitle ? subtitle : undefined}
        </OptionalText>
      </View>
    </TvFocusableSurface>
  );
}

/**
 * Rendered before the image and filling the same box, so it shows until the picture covers it and
 * remains when there is no picture or loading fails.
 */
function Placeholder({ iconName, isCompact }: { iconName: MaterialIconName; isCompact: boolean }) {
  const size = isCompact ? 48 : 64;
  return (
    <View style={[StyleSheet.absoluteFill, styles.placeholder]}>
      <View style={[styles.plate, { width: size, height: size }]}>
        <MaterialIcon color={colors.textMuted} name={iconName} size={size / 2} />
      </View>
    </View>
  );
}

interface BadgeProps {
  isCompact: boolean;
  side: 'left' | 'right';
  style: object;
  children: ReactNode;
}

/**
 * `side` becomes the style key `left` or `right`, which pins the badge to that upper corner. The
 * size is a minimum in width only, so wider content stretches it to a pill. `style` comes last and
 * brings the colours.
 */
function Badge({ isCompact, side, style, children }: BadgeProps) {
  const size = isCompact ? 20 : 30;
  return (
    <View style={[styles.badge, { [side]: spacing.sm, minWidth: size, height: size }, style]}>
      {children}
    </View>
  );
}

const statusLook = (color?: string) => ({
  borderWidth: 1,
  borderColor: color ?? colors.overlayBorder,
  backgroundColor: color ? withAlpha(color, 0.14) : colors.overlayControl,
});

/**
 * On a compact television the label sits at the bottom, away from the badges at the top. Elsewhere
 * it shares the upper right corner with the status badge, which is 30 high, so it moves down to 42
 * when there is one.
 */
function providerPlace(isCompact: boolean, isBelowBadge: boolean) {
  if (isCompact) return { right: spacing.xs, bottom: spacing.xs, maxWidth: '100%' } as const;
  return { right: spacing.sm, top: isBelowBadge ? 42 : spacing.sm, maxWidth: '80%' } as const;
}

/**
 * `overflow` clips the picture to the rounded corners of the artwork. `texts` takes the height
 * that the artwork leaves, and `minHeight: 0` lets it shrink below its content.
 */
const styles = StyleSheet.create({
  artwork: { overflow: 'hidden', backgroundColor: colors.elevated },
  placeholder: { alignItems: 'center', justifyContent: 'center', backgroundColor: colors.surface },
  plate: {
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radii.pill,
    backgroundColor: colors.overlayControlSoft,
  },
  badge: {
    position: 'absolute',
    top: spacing.sm,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radii.pill,
  },
  provider: {
    position: 'absolute',
    paddingHorizontal: spacing.sm,
    paddingVertical: 2,
    borderRadius: radii.pill,
    borderWidth: 1,
    borderColor: colors.borderSoft,
    backgroundColor: colors.scrim80,
  },
  providerName: { color: colors.text, fontWeight: '800' },
  progress: { position: 'absolute', left: 0, right: 0, bottom: 0 },
  texts: { flex: 1, minHeight: 0, paddingTop: spacing.xs },
  title: { color: colors.text, fontWeight: '700' },
  subtitle: { color: colors.textMuted },
});

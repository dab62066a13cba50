/*
 * Shows the details of one item in a column of fixed width: picture, progress, texts, provider,
 * then the caller's children and a footer. What is missing is left out, except the picture area,
 * which shows the brand logo instead. Widths and type sizes come from the platform metrics, the
 * eyebrow's colour from the theme. It keeps no state, so a new item is shown simply by passing new
 * props.
 */
import type { ReactNode } from 'react';
import { characterLogo } from '../../core/brand/pictures';
import { colors } from '../../core/theme/colors';
import { typography as baseTypography, radii, spacing } from '../../core/theme/designTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import { type StyleProp, StyleSheet, Text, View, type ViewStyle } from '../../ui/ui';
import { AppImage } from '../tiles/AppImage';
import { OptionalText } from '../tiles/OptionalText';
import { ProgressTrack } from '../tiles/ProgressTrack';
import { senderLogoStyle } from '../tiles/senderLogoStyle';
import { textSize } from '../tokens/textSize';
import { tvMetroTheme } from '../tokens/tvMetroTheme';
import { useTvPlatformMetrics } from '../tokens/useTvPlatformMetrics';

export interface TvPreviewPanelProps {
  eyebrow?: string;
  title: string;
  meta?: string;
  description?: string;
  imageUri?: string | null;
  /**
   * Applies to `imageUri` only; the brand logo that stands in for it is fitted whole in either
   * case.
   */
  imageResizeMode?: 'cover' | 'contain';
  /** The picture stands without a plate. */
  isChannelLogo?: boolean;
  providerName?: string;
  /** In percent. */
  progress?: number;
  footer?: string;
  children?: ReactNode;
  style?: StyleProp<ViewStyle>;
}

/** The column beside a list that tells more of the item that has focus. */
export function TvPreviewPanel(props: TvPreviewPanelProps) {
  // These defaults replace undefined only. `progress` has none, because a missing value must stay
  // distinct from a number for the check below.
  const { imageUri, imageResizeMode = 'cover', isChannelLogo = false, providerName, progress } = props;
  const { accent } = useTheme();
  const { densityProfile, layout, typography } = useTvPlatformMetrics();
  const isCompact = densityProfile === 'androidTvCompact';
  // Side length of the brand logo when there is no picture. It is a fixed square, so it doesn't
  // grow with the picture area around it.
  const brandSize = isCompact ? 58 : 76;
  // The logo style needs both the flag and an address: a channel without a logo keeps the normal
  // plate behind the brand picture. The progress bar appears only above zero, so undefined, 0 and
  // negative values leave no empty track. There is no upper limit here: 130 would be handed to the
  // track as it is. The caller's style comes last and can replace the width and padding.
  return (
    <View style={[styles.panel, { width: layout.previewWidth, padding: layout.contentGutter }, props.style]}>
      <View style={[styles.picture, isChannelLogo && imageUri ? senderLogoStyle : null]}>
        {imageUri ? (
          <AppImage
            allowDownscaling
            contentFit={imageResizeMode}
            fallbackSource={characterLogo}
            placeholder={null}
            style={StyleSheet.absoluteFill}
            uri={imageUri}
          />
        ) : (
          <AppImage
            contentFit="contain"
            source={characterLogo}
            style={{ width: brandSize, height: brandSize, opacity: 0.76 }}
          />
        )}
      </View>
      {progress !== undefined && progress > 0 && (
        <ProgressTrack progress={progress} style={styles.progress} />
      )}
      <OptionalText numberOfLines={1} style={[styles.eyebrow, { color: accent }]}>
        {props.eyebrow}
      </OptionalText>
      <Text numberOfLines={3} style={[styles.title, textSize(typography.headline)]}>
        {props.title}
      </Text>
      <OptionalText numberOfLines={2} style={[styles.meta, textSize(typography.metadata)]}>
        {props.meta}
      </OptionalText>
      <OptionalText
        numberOfLines={isCompact ? 5 : 7}
        style={[styles.description, textSize(typography.description, 7)]}
      >
        {props.description}
      </OptionalText>
      {providerName ? (
        <View style={styles.provider}>
          <Text numberOfLines={1} style={[styles.providerName, textSize(typography.caption, 4)]}>
            {providerName}
          </Text>
        </View>
      ) : null}
      {props.children}
      <OptionalText numberOfLines={2} style={[styles.footer, textSize(typography.caption, 4)]}>
        {props.footer}
      </OptionalText>
    </View>
  );
}

/**
 * The picture's height follows from the panel's inner width and the aspect ratio, not from the
 * image, so the texts below don't jump while a picture loads or when the next one has other
 * proportions. `alignSelf` keeps the provider's pill as wide as its name, and `maxWidth` stops a
 * long name at the edge of the column. The panel clips its content, so texts, children and footer
 * that together exceed its height are cut at the bottom.
 */
const styles = StyleSheet.create({
  panel: {
    overflow: 'hidden',
    borderLeftWidth: 1,
    borderLeftColor: colors.borderSoft,
    backgroundColor: tvMetroTheme.colors.surfaceGlass,
  },
  picture: {
    width: '100%',
    aspectRatio: tvMetroTheme.hero.backdropAspectRatio,
    alignItems: 'center',
    justifyContent: 'center',
    marginBottom: spacing.lg,
    overflow: 'hidden',
    borderRadius: tvMetroTheme.tile.radius,
    backgroundColor: tvMetroTheme.colors.elevated,
  },
  progress: { marginBottom: spacing.lg, borderRadius: 2, backgroundColor: colors.overlayControlSoft },
  eyebrow: { ...baseTypography.eyebrow, marginBottom: spacing.sm },
  title: { color: colors.text, fontWeight: '900' },
  meta: { marginTop: spacing.sm, color: colors.textDim, fontWeight: '800' },
  description: { marginTop: spacing.lg, color: colors.textDim },
  provider: {
    alignSelf: 'flex-start',
    maxWidth: '100%',
    marginTop: spacing.lg,
    paddingHorizontal: spacing.sm,
    paddingVertical: spacing.xs,
    borderRadius: radii.pill,
    backgroundColor: colors.overlayControlSoft,
  },
  providerName: { color: colors.textDim, fontWeight: '800' },
  footer: { marginTop: spacing.lg, color: colors.textMuted, fontWeight: '700' },
});

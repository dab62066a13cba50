import { characterLogo } from '../../core/brand/pictures';
import { colors } from '../../core/theme/colors';
import { spacing, typography } from '../../core/theme/designTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import { type ContentFit, MaterialIcon, StyleSheet, Text, View } from '../../ui/ui';
import { textSize } from '../tokens/textSize';
import { tvMetroTheme } from '../tokens/tvMetroTheme';
import { useTvPlatformMetrics } from '../tokens/useTvPlatformMetrics';
import { AppImage } from './AppImage';
import { OptionalText } from './OptionalText';
import { ProgressTrack } from './ProgressTrack';
import { senderLogoStyle } from './senderLogoStyle';
import { TvFocusableSurface, type TvFocusableSurfaceProps } from './TvFocusableSurface';

type ResizeMode = 'cover' | 'contain' | 'stretch' | 'center' | 'repeat';

export type TvChannelCardProps = Pick<
  TvFocusableSurfaceProps,
  | 'ref'
  | 'focused'
  | 'selected'
  | 'hasTVPreferredFocus'
  | 'style'
  | 'onPress'
  | 'onLongPress'
  | 'onFocus'
  | 'onBlur'
> & {
  title: string;
  logoUri?: string | null;
  currentProgram?: string;
  nextProgram?: string;
  providerName?: string;
  /** Of the current programme, in percent. */
  progress?: number;
  favorite?: boolean;
  live?: boolean;
  catchup?: boolean;
  imageResizeMode?: ResizeMode;
};

const FITS: Partial<Record<ResizeMode, ContentFit>> = { stretch: 'fill', center: 'none', repeat: 'cover' };

/** One live channel: logo, name and what is on. */
export function TvChannelCard({
  title,
  logoUri,
  currentProgram,
  nextProgram,
  providerName,
  progress,
  favorite,
  live,
  catchup,
  imageResizeMode = 'contain',
  style,
  ...surface
}: TvChannelCardProps) {
  const { accent } = useTheme();
  const { densityProfile, tile, typography: sizes } = useTvPlatformMetrics();
  const isCompact = densityProfile === 'androidTvCompact';
  const room = isCompact ? spacing.sm : spacing.md;
  const plate = isCompact ? { width: 54, height: 38 } : { width: 72, height: 52 };
  const iconSize = isCompact ? 11 : 14;
  const lines = isCompact ? 1 : 2;
  const small = textSize(sizes.caption, 4);
  return (
    <TvFocusableSurface
      lowCost
      {...surface}
      accessibilityLabel={title}
      style={[
        styles.card,
        { width: tile.channelWidth, minHeight: tile.channelHeight, padding: room, gap: room },
        style,
      ]}
    >
      <View style={[styles.plate, plate, { borderRadius: tile.radius }, logoUri ? senderLogoStyle : null]}>
        <AppImage
          contentFit={FITS[imageResizeMode] ?? (imageResizeMode as ContentFit)}
          fallbackSource={characterLogo}
          placeholder={null}
          style={styles.fill}
          uri={logoUri}
        />
      </View>
      <View style={styles.texts}>
        <View style={styles.titleRow}>
          <Text numberOfLines={lines} style={[styles.title, textSize(sizes.tileTitle, 4)]}>
            {title}
          </Text>
          {live && <View style={styles.liveDot} />}
          {favorite && <MaterialIcon name="favorite" color={accent} size={iconSize} />}
          {catchup && <MaterialIcon name="history" color={colors.success} size={iconSize} />}
        </View>
        <OptionalText numberOfLines={1} style={[styles.provider, small]}>
          {providerName}
        </OptionalText>
        <OptionalText numberOfLines={1} style={[styles.current, small]}>
          {currentProgram}
        </OptionalText>
        <OptionalText numberOfLines={lines} style={[styles.next, small]}>
          {nextProgram}
        </OptionalText>
        {progress !== undefined && <ProgressTrack progress={progress} style={styles.progress} />}
      </View>
    </TvFocusableSurface>
  );
}

const styles = StyleSheet.create({
  card: { flexDirection: 'row', alignItems: 'center' },
  plate: {
    alignItems: 'center',
    justifyContent: 'center',
    overflow: 'hidden',
    backgroundColor: tvMetroTheme.colors.surfaceAlt,
  },
  fill: { width: '100%', height: '100%' },
  texts: { flex: 1, minWidth: 0 },
  titleRow: { flexDirection: 'row', alignItems: 'center', gap: spacing.xs },
  title: { ...typography.subtitle, flex: 1, color: colors.text, fontWeight: '900' },
  liveDot: { width: 8, height: 8, borderRadius: 4, backgroundColor: colors.live },
  provider: {
    ...typography.caption,
    marginTop: spacing.xs,
    color: colors.textMuted,
    textTransform: 'uppercase',
  },
  current: { marginTop: spacing.sm, color: colors.textDim, fontWeight: '700' },
  next: { marginTop: spacing.xs, color: colors.textMuted },
  progress: { marginTop: spacing.sm },
});

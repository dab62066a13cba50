import type { ReactNode, Ref } from 'react';
import { useTranslation } from 'react-i18next';
import { MiniPlayerDoorway } from '../../browse/MiniPlayerDoorway';
import { characterLogo } from '../../core/brand/pictures';
import { isAppleTV, isTV } from '../../core/device/runtimePlatform';
import { stripCatalogDisplayPrefix } from '../../core/displayText/stripCatalogDisplayPrefix';
import { formatNumber } from '../../core/i18n/formatNumber';
import { settingsPalette } from '../../core/settings/settingsPalette';
import { withAlpha } from '../../core/theme/colorContrast';
import { colors } from '../../core/theme/colors';
import { radii, spacing, typography } from '../../core/theme/designTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import { useMiniPlayerFocusEscape } from '../../state';
import { BrandMark, FocusableButton, TvCinematicHero, TvFocusBoundary } from '../../tv/kit';
import { getPosterUri } from '../../tv/lists/getPosterUri';
import { AppImage } from '../../tv/tiles/AppImage';
import { textSize } from '../../tv/tokens/textSize';
import { tvMetroTheme } from '../../tv/tokens/tvMetroTheme';
import { useTvPlatformMetrics } from '../../tv/tokens/useTvPlatformMetrics';
import { ArrowRightIcon, PlayIcon } from '../../ui/icons/outlineIcons';
import { StyleSheet, Text, type TvElement, View } from '../../ui/ui';
import type { FeaturedRecommendation } from './featuredRecommendation';

export interface HomeHeroProps {
  featured: FeaturedRecommendation | null;
  playRef: Ref<TvElement>;
  /** Left leads to it; otherwise to nothing, and not to a tile further down. */
  isSidebarOpen: boolean;
  onPlay(): void;
  onDetails(): void;
}

/** The pick of the day. */
export function HomeHero({ featured, ...buttons }: HomeHeroProps) {
  const { t, i18n } = useTranslation();
  const { layout } = useTvPlatformMetrics();
  const isSmall = isTV && !layout.showCinematicHero;
  if (!featured) {
    return (
      <View style={[styles.fallback, isSmall && styles.smallFallback]}>
        <BrandMark size={isSmall ? 88 : 120} variant="character" />
      </View>
    );
  }
  const { kind, item, rating } = featured;
  const kindLabel = t(kind === 'series' ? 'series' : 'movies');
  const texts = {
    eyebrow: t('home.heroEyebrow'),
    title: stripCatalogDisplayPrefix(item.name),
    meta: rating === null ? kindLabel : `${kindLabel} · ${formatNumber(rating, i18n.language, 1)}/10`,
  };
  const cover = getPosterUri(item.cover);
  const actions = <HeroButtons {...buttons} iconSize={isSmall ? 14 : 16} />;
  if (!isTV) return <PhoneHero {...texts} actions={actions} cover={cover} />;
  if (isSmall) return <CompactHero {...texts} actions={actions} cover={cover} />;
  return (
    <TvCinematicHero
      {...texts}
      actions={actions}
      backdropUri={cover}
      posterUri={cover}
      style={[styles.cinematic, { marginHorizontal: layout.contentGutter }]}
    />
  );
}

function HeroButtons(props: Omit<HomeHeroProps, 'featured'> & { iconSize: number }) {
  const { t } = useTranslation();
  const { accentText } = useTheme();
  const isMiniPlayerShown = useMiniPlayerFocusEscape();
  const { iconSize } = props;
  return (
    <TvFocusBoundary
      autoFocus
      style={styles.buttons}
      trapFocusLeft={!props.isSidebarOpen}
      trapFocusRight={!isMiniPlayerShown}
    >
      <FocusableButton
        ref={props.playRef}
        label={t('home.heroPlay')}
        leading={<PlayIcon aria-hidden color={accentText} fill={accentText} size={iconSize} />}
        onPress={props.onPlay}
      />
      <FocusableButton
        label={t('home.heroDetails')}
        onPress={props.onDetails}
        trailing={<ArrowRightIcon aria-hidden color={settingsPalette.text} size={iconSize} />}
        variant="ghost"
      />
      <MiniPlayerDoorway />
    </TvFocusBoundary>
  );
}

interface HeroContent {
  eyebrow: string;
  title: string;
  meta: string;
  cover?: string;
  actions: ReactNode;
}

/** For small televisions: a full banner would leave no room for the rails. */
function CompactHero({ eyebrow, title, meta, cover, actions }: HeroContent) {
  const { accent } = useTheme();
  const { layout, typography: sizes } = useTvPlatformMetrics();
  return (
    <View style={[styles.compact, { marginHorizontal: layout.contentGutter }]}>
      {cover && (
        <View aria-hidden style={styles.compactPicture}>
          <AppImage placeholder={null} style={StyleSheet.absoluteFill} uri={cover} />
        </View>
      )}
      <View style={styles.compactTexts}>
        <Text numberOfLines={1} style={[styles.eyebrow, { color: accent }]}>
          {eyebrow}
        </Text>
        <Text numberOfLines={2} style={[styles.title, textSize(sizes.display, 5)]}>
          {title}
        </Text>
        <Text numberOfLines={1} style={[styles.meta, textSize(sizes.metadata, 4)]}>
          {meta}
        </Text>
        <View style={styles.actions}>{actions}</View>
      </View>
    </View>
  );
}

function PhoneHero({ eyebrow, title, meta, cover, actions }: HeroContent) {
  const { accent } = useTheme();
  return (
    <View style={styles.phone}>
      <AppImage fallbackSource={characterLogo} style={StyleSheet.absoluteFill} uri={cover} />
      <View style={[StyleSheet.absoluteFill, { backgroundColor: colors.scrim50 }]} />
      <View style={[StyleSheet.absoluteFill, styles.phoneTint]} />
      <View style={[StyleSheet.absoluteFill, styles.phoneShade]} />
      <View style={styles.phoneTexts}>
        <Text numberOfLines={1} style={[styles.eyebrow, { color: accent }]}>
          {eyebrow}
        </Text>
        <Text numberOfLines={2} style={[styles.title, styles.phoneTitle]}>
          {title}
        </Text>
        <Text numberOfLines={2} style={[styles.meta, typography.body]}>
          {meta}
        </Text>
        <View style={styles.actions}>{actions}</View>
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  fallback: {
    width: '100%',
    height: isAppleTV ? 320 : isTV ? 220 : 240,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: settingsPalette.surface,
  },
  // The words below it must show: no focus leads down to them.
  smallFallback: { height: 128 },
  cinematic: { marginTop: spacing.lg, borderRadius: isAppleTV ? radii.xxl : radii.lg },
  compact: {
    minHeight: tvMetroTheme.hero.compactHeight,
    overflow: 'hidden',
    borderRadius: radii.lg,
    backgroundColor: colors.surfaceGlass,
  },
  compactPicture: {
    position: 'absolute',
    top: 0,
    right: 0,
    bottom: 0,
    width: '46%',
    maskImage: 'linear-gradient(90deg, transparent, black)',
  } as object,
  // A bright poster would swallow the end of a long title.
  compactTexts: { maxWidth: '60%', padding: spacing.lg },
  eyebrow: { ...typography.eyebrow },
  // A title in Hebrew or Arabic would otherwise stand apart from its buttons.
  title: { marginTop: spacing.xs, color: colors.text, fontWeight: '900', textAlign: 'left' },
  meta: { marginTop: spacing.xs, color: colors.textMuted, fontWeight: '700' },
  actions: { marginTop: spacing.md },
  buttons: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: spacing.md },
  phone: {
    height: 280,
    justifyContent: 'flex-end',
    overflow: 'hidden',
    marginTop: spacing.md,
    marginHorizontal: spacing.lg,
    borderRadius: radii.xxl,
    borderWidth: 1,
    borderColor: settingsPalette.border,
  },
  phoneTint: { backgroundColor: colors.surfaceHero, opacity: 0.72 },
  // Posters carry their own title low in the picture, and it must not show between these words and buttons.
  phoneShade: {
    backgroundImage: `linear-gradient(transparent, ${withAlpha(settingsPalette.background, 0.94)} 62%, ${settingsPalette.background} 88%)`,
  } as object,
  phoneTexts: { maxWidth: 580, padding: spacing.xl },
  phoneTitle: { fontSize: 30, lineHeight: 34 },
});

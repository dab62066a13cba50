import { useTranslation } from 'react-i18next';
import { characterLogo } from '../../core/brand/pictures';
import { isTV } from '../../core/device/runtimePlatform';
import { withAlpha } from '../../core/theme/colorContrast';
import { colors } from '../../core/theme/colors';
import { radii, spacing, typography } from '../../core/theme/designTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import { deviceFacts } from '../../native/deviceFacts';
import { TvFocusableSurface } from '../../tv/kit';
import { getPosterUri } from '../../tv/lists/getPosterUri';
import { AppImage } from '../../tv/tiles/AppImage';
import { textSize } from '../../tv/tokens/textSize';
import { useTvPlatformMetrics } from '../../tv/tokens/useTvPlatformMetrics';
import { MaterialIcon, type MaterialIconName, StyleSheet, Text, type TvElement, View } from '../../ui/ui';
import type { SearchHit } from './SearchHit';

interface SearchResultTileTVProps {
  ref: (element: TvElement | null) => void;
  hit: SearchHit;
  height: number;
  isFavorite: boolean;
  onPress(): void;
  onLongPress(): void;
}

const formatStart = new Intl.DateTimeFormat(deviceFacts.locales()[0]?.languageTag, {
  weekday: 'short',
  hour: '2-digit',
  minute: '2-digit',
});

const ICONS = {
  live: 'tv',
  movie: 'movie',
  series: 'video-library',
  epg: 'event',
} as const satisfies Record<SearchHit['mediaType'], MaterialIconName>;

/** One hit: what it is, and where it is on. */
export function SearchResultTileTV(props: SearchResultTileTVProps) {
  const { hit, height, isFavorite, ...row } = props;
  const { t } = useTranslation();
  const { accent } = useTheme();
  const { densityProfile, typography: sizes } = useTvPlatformMetrics();
  const isCompact = densityProfile === 'androidTvCompact';
  const kinds = {
    live: { label: t('search.resultLiveTv'), color: colors.live },
    movie: { label: t('movies'), color: colors.warning },
    series: { label: t('series'), color: colors.success },
    epg: { label: t('search.tabEpg'), color: accent },
  };
  const { label, color } = kinds[hit.mediaType];
  const meta =
    hit.mediaType === 'epg'
      ? t('search.resultEpg', { channel: hit.channelName, time: formatStart.format(hit.programStart) })
      : hit.__profileName;
  // A whole address stays as it is: the list of channels has kept the picture under it.
  const logo = URL.canParse(hit.logo ?? '') ? hit.logo : getPosterUri(hit.logo);
  const plate = isCompact ? 34 : 52;
  return (
    <TvFocusableSurface
      {...row}
      accessibilityHint={t(isFavorite ? 'libraryActions.removeFavorite' : 'libraryActions.addFavorite')}
      accessibilityLabel={hit.name}
      accessibilityState={{ selected: isFavorite }}
      lowCost
      style={[styles.row, { height, minHeight: height }]}
      variant="row"
    >
      <AppImage
        contentFit="contain"
        fallbackSource={characterLogo}
        placeholder={hit.mediaType === 'live' || hit.mediaType === 'epg' ? null : undefined}
        style={[styles.plate, { width: plate, height: plate }]}
        uri={logo || getPosterUri(hit.cover) || characterLogo}
      />
      <View style={styles.texts}>
        <Text numberOfLines={1} style={[styles.name, textSize(isTV ? Math.min(sizes.section, 26) : 17, 4)]}>
          {hit.name}
        </Text>
        <View style={styles.facts}>
          <View style={[styles.badge, { borderColor: color, backgroundColor: withAlpha(color, 0.14) }]}>
            <MaterialIcon color={color} name={ICONS[hit.mediaType]} size={isCompact ? 11 : 16} />
            <Text style={[styles.badgeText, { color }]}>{label}</Text>
          </View>
          {hit.__isCurrentProfile ? (
            <Text numberOfLines={1} style={styles.meta}>
              {meta}
            </Text>
          ) : (
            <View style={[styles.badge, styles.provider, { borderColor: accent }]}>
              <MaterialIcon color={accent} name="public" size={12} />
              <Text numberOfLines={1} style={[styles.badgeText, { color: accent }]}>
                {meta}
              </Text>
            </View>
          )}
        </View>
      </View>
      <MaterialIcon
        color={isFavorite ? accent : colors.textMuted}
        name={isFavorite ? 'favorite' : 'favorite-border'}
        size={20}
      />
    </TvFocusableSurface>
  );
}

const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    paddingHorizontal: spacing.md,
    paddingVertical: 0,
    borderRadius: radii.md,
  },
  plate: { borderRadius: radii.sm },
  texts: { flex: 1, minWidth: 0, gap: 2 },
  name: { color: colors.text, fontWeight: '800' },
  facts: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
  badge: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.xs,
    paddingHorizontal: spacing.sm,
    borderWidth: 1,
    borderRadius: radii.pill,
  },
  badgeText: { ...typography.caption, flexShrink: 1, fontWeight: '700' },
  provider: { flexShrink: 1, maxWidth: 180 },
  meta: { ...typography.caption, flexShrink: 1, color: colors.textDim },
});

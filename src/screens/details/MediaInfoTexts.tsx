/*
 * Lays out the text side of a title: kind, name, facts as pills, genres, description, the caller's
 * buttons and the credits. Everything about the title comes in through the props, and a missing
 * rating, year or credit leaves no gap, since its element isn't rendered. While the title is
 * loading, a spinner shows and a missing description stays blank, so the text for "no description"
 * doesn't appear too early.
 */
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { isTV } from '../../core/device/runtimePlatform';
import { formatNumber } from '../../core/i18n/formatNumber';
import { colors } from '../../core/theme/colors';
import { radii, spacing, typography } from '../../core/theme/designTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import { textSize } from '../../tv/tokens/textSize';
import { useTvPlatformMetrics } from '../../tv/tokens/useTvPlatformMetrics';
import { CalendarIcon, ClapperboardIcon, StarIcon } from '../../ui/icons/outlineIcons';
import { ActivityIndicator, StyleSheet, Text, View } from '../../ui/ui';
import { MetadataPill } from './MetadataPill';
import type { MediaInfoMetadata } from './mediaInfoMetadata';

interface MediaInfoTextsProps {
  title: string;
  isSeries: boolean;
  metadata: MediaInfoMetadata;
  seasonCount: number;
  isLoading: boolean;
  /** The buttons, between description and cast. */
  children: ReactNode;
}

/** Providers send ratings out of ten, some as "8/10". */
function ratingLabel(rating: string | undefined, language: string): string | null {
  if (!rating) return null;
  // A rating without a slash is taken as out of ten: "8" becomes "8/10", and "8/10" stays.
  const label = rating.includes('/') ? rating : `${rating}/10`;
  // Catches "0" and "0/10" alike, since both read the same by now, and so leaves out the pill.
  if (label === '0/10') return null;
  // Only numbers with a decimal point match, so the ten stays untouched. From "7.456/10" the match
  // is 7.456 with three decimals, and formatNumber is asked for two; "7.5" asks for one.
  return label.replace(/\b\d{1,3}\.(\d+)/g, (value, decimals) =>
    formatNumber(Number(value), language, Math.min(decimals.length, 2)),
  );
}

export function MediaInfoTexts(props: MediaInfoTextsProps) {
  const { title, isSeries, metadata, seasonCount, isLoading, children } = props;
  const { description, genres, cast, director, year } = metadata;
  const { t, i18n } = useTranslation();
  const { accent } = useTheme();
  const { densityProfile, typography: sizes } = useTvPlatformMetrics();
  // Lines of description before it is cut: 3 on a compact TV, 6 on other TVs, 4 elsewhere.
  const descriptionLines = isTV ? (densityProfile === 'androidTvCompact' ? 3 : 6) : 4;
  const kind = t(isSeries ? 'media.series' : 'media.movie');
  const rating = ratingLabel(metadata.rating, i18n.language);
  // The genres go through a Set because each one is also its React key, and two equal ones would
  // clash.
  return (
    <View style={styles.texts}>
      <View style={styles.line}>
        <ClapperboardIcon aria-hidden color={accent} size={16} />
        <Text style={[styles.eyebrow, { color: accent }]}>{kind}</Text>
        {isLoading && <ActivityIndicator color={accent} size="small" />}
      </View>
      <Text numberOfLines={2} style={[styles.title, isTV && textSize(sizes.title)]}>
        {title}
      </Text>
      <View style={styles.line}>
        <MetadataPill
          icon={<ClapperboardIcon aria-hidden color={accent} size={14} />}
          label={kind}
          tone="accent"
        />
        {rating && (
          <MetadataPill
            icon={<StarIcon aria-hidden color={colors.warning} fill={colors.warning} size={14} />}
            label={rating}
            tone="warning"
          />
        )}
        {year && (
          <MetadataPill icon={<CalendarIcon aria-hidden color={colors.textDim} size={14} />} label={year} />
        )}
        {seasonCount > 0 && <MetadataPill label={t('tv.seasonsCount', { count: seasonCount })} />}
      </View>
      {genres.length > 0 && (
        <View style={styles.line}>
          {[...new Set(genres)].map((genre) => (
            <Text key={genre} style={styles.genre}>
              {genre}
            </Text>
          ))}
        </View>
      )}
      <Text numberOfLines={descriptionLines} style={styles.description}>
        {description ?? (isLoading ? '' : t('media.noDescription'))}
      </Text>
      {children}
      <Credit label={t('media.cast')} lines={2} text={cast} />
      <Credit label={t('media.director')} text={director} />
    </View>
  );
}

/**
 * Renders nothing for a missing or empty text, so no label stands alone.
 */
function Credit({ label, text, lines = 1 }: { label: string; text?: string; lines?: number }) {
  if (!text) return null;
  return (
    <Text numberOfLines={lines} style={styles.credit}>
      <Text style={styles.creditLabel}>{label} </Text>
      {text}
    </Text>
  );
}

/**
 * Beside the poster on TV, the texts start at the left; in the column used elsewhere they are
 * centred like the poster above them. Both values are fixed when the module loads.
 */
const align = isTV ? 'flex-start' : 'center';
const textAlign = isTV ? 'left' : 'center';
/**
 * On TV the block takes the rest of the card's row; elsewhere it takes the full width of a column.
 */
const styles = StyleSheet.create({
  texts: { flex: isTV ? 1 : undefined, width: isTV ? undefined : '100%', alignItems: align, gap: spacing.sm },
  line: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: align,
    gap: spacing.sm,
  },
  eyebrow: typography.eyebrow,
  title: { ...typography.headline, color: colors.text, textAlign },
  genre: {
    ...typography.caption,
    paddingHorizontal: spacing.sm,
    paddingVertical: 2,
    borderRadius: radii.sm,
    color: colors.textDim,
    backgroundColor: colors.overlayControlMuted,
  },
  description: { ...typography.body, maxWidth: 760, color: colors.textDim, textAlign },
  credit: { ...typography.caption, maxWidth: 760, color: colors.textDim, textAlign },
  creditLabel: { color: colors.text, fontWeight: '700' },
});

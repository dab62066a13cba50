import type { ComponentType, Ref } from 'react';
import { useTranslation } from 'react-i18next';
import { MiniPlayerDoorway } from '../../browse/MiniPlayerDoorway';
import { isAppleTV } from '../../core/device/runtimePlatform';
import { formatNumber } from '../../core/i18n/formatNumber';
import type { HomeTabId } from '../../core/routeParams';
import { settingsPalette } from '../../core/settings/settingsPalette';
import { withAlpha } from '../../core/theme/colorContrast';
import { colors } from '../../core/theme/colors';
import { radii, spacing, typography } from '../../core/theme/designTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import type { LibraryLoadCounts } from '../../providers/libraryLoadTypes';
import { useMiniPlayerFocusEscape } from '../../state';
import { TvFocusableSurface, TvFocusBoundary, TvSectionRail } from '../../tv/kit';
import { OptionalText } from '../../tv/tiles/OptionalText';
import { useTvPlatformMetrics } from '../../tv/tokens/useTvPlatformMetrics';
import { ClapperboardIcon, FilmIcon, MonitorPlayIcon } from '../../ui/icons/outlineIcons';
import { StyleSheet, Text, type TvElement, View } from '../../ui/ui';

export interface HomeHubProps {
  /** Null while nothing is known to be there: zeros would say that this is all. */
  counts: LibraryLoadCounts | null;
  /** Receives the first card. */
  firstRef?: Ref<TvElement>;
  onTabSwitch(tab: HomeTabId): void;
}

const CARDS = [
  { section: 'channels', counted: 'home.channelsCount', Icon: MonitorPlayIcon },
  { section: 'movies', counted: 'home.moviesCount', Icon: FilmIcon },
  { section: 'series', counted: 'home.seriesCount', Icon: ClapperboardIcon },
] as const;

/** The ways from the end of the dashboard into the whole library. */
export function HomeHub({ counts, firstRef, onTabSwitch }: HomeHubProps) {
  const { t, i18n } = useTranslation();
  const { layout } = useTvPlatformMetrics();
  const isMiniPlayerShown = useMiniPlayerFocusEscape();
  return (
    <TvSectionRail title={t('home.discoverMore')}>
      <TvFocusBoundary
        style={[styles.cards, { paddingHorizontal: layout.contentGutter }]}
        trapFocusRight={!isMiniPlayerShown}
      >
        {CARDS.map(({ section, counted, Icon }, index) => (
          <HomeHubAction
            key={section}
            focusRef={index === 0 ? firstRef : undefined}
            Icon={Icon}
            label={t(section)}
            meta={
              counts &&
              t(counted, { count: counts[section], number: formatNumber(counts[section], i18n.language) })
            }
            onSelect={() => onTabSwitch(section)}
          />
        ))}
      </TvFocusBoundary>
      <MiniPlayerDoorway />
    </TvSectionRail>
  );
}

interface HomeHubActionProps {
  label: string;
  meta: string | null;
  Icon: ComponentType<{ color: string; size: number }>;
  focusRef?: Ref<TvElement>;
  onSelect(): void;
}

function HomeHubAction({ label, meta, Icon, focusRef, onSelect }: HomeHubActionProps) {
  const { accent } = useTheme();
  return (
    <TvFocusableSurface
      ref={focusRef}
      accessibilityLabel={label}
      lowCost
      onPress={onSelect}
      style={styles.card}
    >
      <View
        style={[
          styles.plate,
          { backgroundColor: withAlpha(accent, 0.16), borderColor: withAlpha(accent, 0.32) },
        ]}
      >
        <Icon color={accent} size={isAppleTV ? 24 : 20} />
      </View>
      <View style={styles.texts}>
        <Text numberOfLines={1} style={styles.label}>
          {label}
        </Text>
        <OptionalText numberOfLines={1} style={styles.meta}>
          {meta}
        </OptionalText>
      </View>
    </TvFocusableSurface>
  );
}

const PLATE = isAppleTV ? 46 : 40;

const styles = StyleSheet.create({
  cards: { flexDirection: 'row', flexWrap: 'wrap', gap: spacing.sm },
  card: {
    flexDirection: 'row',
    flexGrow: 1,
    flexBasis: isAppleTV ? '23%' : '30%',
    alignItems: 'center',
    gap: spacing.md,
    minHeight: isAppleTV ? 102 : 68,
    paddingHorizontal: spacing.md,
    backgroundColor: colors.surfaceGlass,
  },
  plate: {
    width: PLATE,
    height: PLATE,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radii.md,
    borderWidth: 1,
  },
  texts: { flex: 1, minWidth: 0 },
  label: {
    ...typography.subtitle,
    ...(isAppleTV ? { fontSize: 18, lineHeight: 23 } : { fontSize: 15, lineHeight: 20 }),
    color: settingsPalette.text,
  },
  meta: { ...typography.caption, color: settingsPalette.textSecondary },
});

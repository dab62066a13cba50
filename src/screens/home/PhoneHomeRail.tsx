/*
 * Draws one rail of the phone dashboard: a header with a link to the full tab, and a horizontal
 * row of poster cards. A tile passes through `getHomeTileLook`, which turns it into the title,
 * picture, badge and progress that the card draws, while a press hands the original tile back to
 * the caller. The only state lives in the card, which remembers the picture address that failed.
 */
import { memo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { characterLogo } from '../../core/brand/pictures';
import { stripCatalogDisplayPrefix } from '../../core/displayText/stripCatalogDisplayPrefix';
import type { HomeTabId } from '../../core/routeParams';
import { settingsPalette } from '../../core/settings/settingsPalette';
import { radii, spacing, surfaces, typography } from '../../core/theme/designTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import { FocusableCard } from '../../tv/kit';
import { getPosterUri } from '../../tv/lists/getPosterUri';
import { HorizontalRail } from '../../tv/lists/HorizontalRail';
import { AppImage } from '../../tv/tiles/AppImage';
import { ProgressPill } from '../../tv/tiles/ProgressPill';
import { senderLogoStyle } from '../../tv/tiles/senderLogoStyle';
import { ArrowRightIcon } from '../../ui/icons/outlineIcons';
import { StyleSheet, Text, View } from '../../ui/ui';
import { getHomeTileLook, type HomeTileLook } from './homeTileLook';
import type { HomeRail, HomeTile } from './homeTiles';

/**
 * The rail is memoised, so the caller has to keep `tiles` and both callbacks the same between
 * renders. A new function each time would draw the whole rail again.
 */
export interface PhoneHomeRailProps extends HomeRail {
  onPress(tile: HomeTile): void;
  onSeeAll(tab: HomeTabId): void;
}

/**
 * The picture of a card, two to three. The width is also the width of the card and, with the gap
 * added, the slot length of the list. A card that is sized apart from this would no longer match
 * the positions that the list works out.
 */
const POSTER = { width: 108, height: 162 };
const keyOf = ({ key }: HomeTile) => key;

/** Followed by touch alone: no menus, and nothing of the guide. */
export const PhoneHomeRail = memo(function PhoneHomeRail(props: PhoneHomeRailProps) {
  const { titleKey, seeAllTab, tiles, onPress, onSeeAll } = props;
  const { t } = useTranslation();
  const { accent } = useTheme();
  return (
    <View style={styles.rail}>
      <View style={styles.header}>
        <Text numberOfLines={1} style={styles.title}>
          {t(titleKey)}
        </Text>
        <FocusableCard
          accessibilityLabel={t('home.seeAll')}
          accessibilityRole="button"
          hitSlop={8}
          onSelect={() => onSeeAll(seeAllTab)}
          style={styles.seeAll}
        >
          <Text style={[styles.seeAllLabel, { color: accent }]}>{t('home.seeAll')}</Text>
          <ArrowRightIcon aria-hidden color={accent} size={14} />
        </FocusableCard>
      </View>
      <HorizontalRail<HomeTile>
        data={tiles}
        gutter={spacing.lg}
        keyExtractor={keyOf}
        renderItem={({ item }) => <PosterCard {...getHomeTileLook(item, t)} onSelect={() => onPress(item)} />}
        slotLength={POSTER.width + spacing.md}
      />
    </View>
  );
});

/**
 * Knows nothing of the tile: it gets the look as separate props, and `onSelect` already holds the
 * tile to open.
 */
function PosterCard(props: HomeTileLook & { onSelect(): void }) {
  // A missing progress counts as 0, and then the pill is left out rather than drawn empty.
  const { title, picture, badge, iconName, progress = 0, onSelect } = props;
  const { accent, accentText } = useTheme();
  // Holds the address that failed instead of a flag. When the card gets another picture, the two
  // addresses differ, and the new one is tried as a logo without any reset.
  const [failed, setFailed] = useState<string>();
  const uri = getPosterUri(picture);
  // Only a channel whose picture exists and has not failed is laid out as a logo. Otherwise the
  // card goes back to `cover` and the full size, so that the fallback picture fills the card
  // instead of sitting in the smaller logo box.
  const isLogo = iconName === 'tv' && uri !== undefined && failed !== uri;
  return (
    <FocusableCard
      accessibilityLabel={title}
      accessibilityRole="button"
      noRing
      onSelect={onSelect}
      style={styles.card}
    >
      <View style={[styles.picture, isLogo && senderLogoStyle]}>
        <AppImage
          contentFit={isLogo ? 'contain' : 'cover'}
          fallbackSource={characterLogo}
          onError={() => setFailed(uri)}
          placeholder={isLogo ? null : undefined}
          style={isLogo ? styles.logo : styles.fill}
          uri={uri}
        />
        {badge && (
          <Text numberOfLines={1} style={[styles.badge, { backgroundColor: accent, color: accentText }]}>
            {badge}
          </Text>
        )}
        {progress > 0 && <ProgressPill height={3} progress={progress} style={styles.progress} />}
      </View>
      <Text numberOfLines={2} style={styles.name}>
        {stripCatalogDisplayPrefix(title)}
      </Text>
    </FocusableCard>
  );
}

/**
 * `picture` clips its children, so the badge and the progress pill, which lie over the image,
 * cannot stick out of it. The 84% of `logo` leaves about 8% free on each side, because `picture`
 * centres its content. `surfaces.card` is spread last there and wins over the entries before it.
 */
const styles = StyleSheet.create({
  rail: { marginTop: spacing.xl },
  header: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: spacing.md,
    paddingHorizontal: spacing.lg,
    marginBottom: spacing.sm,
  },
  title: { ...typography.title, flexShrink: 1, color: settingsPalette.text },
  seeAll: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.xs,
    // Its words end where the tiles do.
    marginRight: -spacing.md,
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.xs,
    borderRadius: radii.pill,
  },
  seeAllLabel: { ...typography.eyebrow, fontSize: 11 },
  card: { width: POSTER.width, borderWidth: 0 },
  picture: {
    ...POSTER,
    alignItems: 'center',
    justifyContent: 'center',
    overflow: 'hidden',
    borderRadius: radii.sm,
    ...surfaces.card,
  },
  fill: { width: '100%', height: '100%' },
  logo: { width: '84%', height: '84%' },
  badge: {
    position: 'absolute',
    top: spacing.xs,
    left: spacing.xs,
    paddingHorizontal: 6,
    paddingVertical: 2,
    overflow: 'hidden',
    borderRadius: radii.sm,
    fontSize: 10,
    fontWeight: '700',
  },
  progress: { position: 'absolute', left: 0, right: 0, bottom: 0 },
  name: { ...typography.caption, marginTop: spacing.xs, color: settingsPalette.text, fontWeight: '600' },
});

/*
 * Shows one film or series and leads on to the player, the seasons or the favourites. The route
 * parameters give a first picture; useTitleDetails adds the library item and the metadata, and
 * shown merges them into the record that playback and favourites are built from. Play can be
 * pressed before a film's address is known: the press is remembered in state, and an effect
 * carries it out once the title has been read, or drops it when the screen loses focus. A series
 * opens its seasons instead.
 */
import { useEffect, useEffectEvent, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { characterLogo } from '../../core/brand/pictures';
import { isTV } from '../../core/device/runtimePlatform';
import { stripCatalogDisplayPrefix } from '../../core/displayText/stripCatalogDisplayPrefix';
import type { MediaInfoRouteParams } from '../../core/routeParams';
import { colors } from '../../core/theme/colors';
import { radii, spacing, targets } from '../../core/theme/designTokens';
import { tvScreenMargin } from '../../core/theme/layoutTokens';
import { favoriteOf } from '../../library/collections/favoriteOf';
import { movieToPlaybackStream } from '../../library/playback/movieToPlaybackStream';
import { navigateToPlayer, useIPTVCollections, useIPTVPlayback } from '../../state';
import { useMiniPlayerReach } from '../../state/playback/useMiniPlayerReach';
import { BrandMark, FocusableCard, TvScreenShell } from '../../tv/kit';
import { AppImage } from '../../tv/tiles/AppImage';
import { AppImageBackground } from '../../tv/tiles/AppImageBackground';
import { useTvPlatformMetrics } from '../../tv/tokens/useTvPlatformMetrics';
import { HeartIcon } from '../../ui/icons/outlineIcons';
import {
  MaterialIcon,
  ScrollView,
  StyleSheet,
  showAlert,
  TVFocusGuideView,
  useIsFocused,
  useNavigation,
  useRoute,
  useWindowFacts,
  View,
} from '../../ui/ui';
import { MediaInfoTexts } from './MediaInfoTexts';
import { PrimaryAction } from './PrimaryAction';
import type { SeasonRouteParams } from './seriesRoutes';
import { TrailerButton } from './TrailerButton';
import { useGoBackOrHome } from './useGoBackOrHome';
import { useTitleDetails } from './useTitleDetails';

/** The route "MediaInfo": what there is to know of a film or series, and the way to play it. */
export function MediaInfoScreenTV() {
  return (
    <TvScreenShell overscanSafe={false}>
      <MediaInfoScreen />
    </TvScreenShell>
  );
}

function MediaInfoScreen() {
  const { t } = useTranslation();
  const params = useRoute().params as unknown as MediaInfoRouteParams;
  const { returnGroupId, returnContentKey, returnTab } = params;
  const { id, type, title = '', cover, providerId } = params;
  const isSeries = type === 'series';
  const { height } = useWindowFacts();
  const isCompact = useTvPlatformMetrics().densityProfile === 'androidTvCompact';
  const navigation = useNavigation();
  const goBack = useGoBackOrHome();
  const { playStream } = useIPTVPlayback();
  const collections = useIPTVCollections();
  const titleDetails = useTitleDetails(params);
  const { itemKey, movie, series, isRead, metadata, hasNoSeasons } = titleDetails;
  const item = movie ?? series;
  // Falls back to the id of the route, so that the records built below have a key to go by.
  const libraryKey = itemKey || id;
  // The list holds only what is in scope, and this title may be another provider's.
  const isFavorite = collections.isFavorite(itemKey);
  // The poster of the metadata wins over the cover from the route; the library item's cover comes
  // in last, in shown.
  const poster = metadata.poster ?? cover;
  /** The title as it was opened, with what the library knows of it. */
  const shown = {
    ...item,
    id,
    libraryKey,
    providerId: providerId ?? item?.providerId,
    name: title,
    cover: poster ?? item?.cover,
  };

  const isOnTop = useIsFocused();
  /** "Play" was pressed before the library has answered. */
  const [isPlayAwaited, awaitPlay] = useState(false);
  // Runs the playMovie of the latest render, so it sees the film that has just arrived without
  // being a dependency of the effect.
  const playAwaited = useEffectEvent(playMovie);
  // Waits while the screen is on top and the title is unread. Once it is read, the wish is cleared
  // and playback starts. If the screen has lost focus, the wish is cleared and nothing plays, so
  // coming back later doesn't start the film by surprise.
  useEffect(() => {
    if (!isPlayAwaited || (isOnTop && !isRead)) return;
    awaitPlay(false);
    if (isOnTop) playAwaited();
  }, [isPlayAwaited, isOnTop, isRead]);

  function playMovie(): void {
    // The address from the library wins, and || lets the one from the route step in for an empty
    // string too.
    const url = movie?.streamUrl || params.streamUrl;
    // A playbackLocator is enough to go on without an address; the stream then gets an empty one.
    if (!url && !movie?.playbackLocator) {
      // A favourite outlives its film.
      if (isRead) showAlert(t('media.goneTitle'), t('media.gone'));
      else awaitPlay(true);
      return;
    }
    const { containerExtension } = metadata;
    playStream(movieToPlaybackStream({ ...shown, streamUrl: url ?? '', containerExtension }));
    navigateToPlayer(navigation, {
      returnGroupId,
      returnContentKey,
      returnTab: returnTab ?? 'movies',
      returnScreen: 'Home',
    });
  }
  // The seasons screen is handed a series even when the library hasn't supplied one. The record
  // built here has no seasons and an empty group, and takes its name and cover from the route.
  function openSeasons(): void {
    const known = series ?? {
      ...{ id: libraryKey, libraryKey, providerId, name: title, cover, seasons: [], group: '' },
    };
    const seasonParams: SeasonRouteParams = {
      series: known,
      providerId,
      returnGroupId,
      returnContentKey,
      returnTab: returnTab ?? 'series',
    };
    navigation.navigate('Season', seasonParams);
  }
  // The direction follows from isFavorite as it was at the last render. A favourite without a
  // cover takes the backdrop as its icon.
  function toggleFavorite(): void {
    const change = isFavorite
      ? collections.removeFavorite(itemKey)
      : collections.addFavorite(favoriteOf({ ...shown, icon: shown.cover ?? metadata.backdrop }, type));
    // The list on the screen shows whether it was stored.
    change.catch(() => {});
  }

  // Used off TV only, as extra padding below, so the mini player doesn't hide the end of the page.
  const coveredBelow = useMiniPlayerReach();
  // The height below is one and a half times this: 148 wide gives 222 high, the compact 96 gives
  // 144, and the 160 used off TV gives 240.
  const posterWidth = isTV ? (isCompact ? 96 : 148) : 160;
  const heartSize = isCompact ? 42 : 48;
  // On TV the content and the backdrop are at least as tall as the window; elsewhere the backdrop
  // is at least 520 high, so a low window scrolls. The brand mark lies under the poster and is
  // what remains in the frame when there is no poster.
  return (
    <TVFocusGuideView autoFocus style={styles.fill}>
      <ScrollView contentContainerStyle={isTV && { minHeight: height }} style={styles.fill}>
        <AppImageBackground
          contentFit="cover"
          fallbackSource={characterLogo}
          style={[
            styles.backdrop,
            isTV
              ? { minHeight: height }
              : { minHeight: Math.max(520, height), paddingBottom: spacing.lg + coveredBelow },
          ]}
          uri={metadata.backdrop ?? cover ?? characterLogo}
        >
          <View aria-hidden style={[StyleSheet.absoluteFill, styles.scrim]} />
          <View aria-hidden style={[StyleSheet.absoluteFill, styles.wash]} />
          {!isTV && (
            <FocusableCard
              accessibilityHint={t('a11y.goBackHint')}
              accessibilityLabel={t('a11y.goBack')}
              onPress={goBack}
              style={styles.back}
            >
              <MaterialIcon color={colors.text} name="arrow-back" size={24} />
            </FocusableCard>
          )}
          <View style={[styles.card, isTV && { minHeight: isCompact ? 260 : 420 }]}>
            <View style={[styles.poster, { width: posterWidth, height: Math.round(posterWidth * 1.5) }]}>
              <BrandMark size={isCompact ? 48 : 78} variant="character" />
              {poster && (
                <AppImage
                  contentFit={isTV ? 'contain' : 'cover'}
                  fallbackSource={characterLogo}
                  style={StyleSheet.absoluteFill}
                  uri={poster}
                />
              )}
            </View>
            <MediaInfoTexts {...titleDetails} isSeries={isSeries} title={stripCatalogDisplayPrefix(title)}>
              <View style={styles.actions}>
                <PrimaryAction
                  hasNoSeasons={hasNoSeasons}
                  isSeries={isSeries}
                  onPress={isSeries ? openSeasons : playMovie}
                />
                <TrailerButton trailerUrl={metadata.trailerUrl} />
                <FavoriteButton
                  hasTVPreferredFocus={hasNoSeasons}
                  isFavorite={isFavorite}
                  onPress={toggleFavorite}
                  size={heartSize}
                />
              </View>
            </MediaInfoTexts>
          </View>
        </AppImageBackground>
      </ScrollView>
    </TVFocusGuideView>
  );
}

interface FavoriteButtonProps {
  isFavorite: boolean;
  /**
   * Set for a series without seasons; the heart then asks for the focus in place of the main
   * button.
   */
  hasTVPreferredFocus: boolean;
  size: number;
  onPress(): void;
}

/**
 * The rest in button is onPress and hasTVPreferredFocus, handed on as they are. Label and hint
 * name what a press will do, not the present state: a filled heart reads as removing.
 */
function FavoriteButton({ isFavorite, size, ...button }: FavoriteButtonProps) {
  const { t } = useTranslation();
  return (
    <FocusableCard
      {...button}
      accessibilityHint={t(isFavorite ? 'a11y.removeTitleFromFavoritesHint' : 'a11y.addTitleToFavoritesHint')}
      accessibilityLabel={t(isFavorite ? 'libraryActions.removeFavorite' : 'libraryActions.addFavorite')}
      style={[styles.heart, { width: size, height: size }]}
    >
      <HeartIcon
        aria-hidden
        color={isFavorite ? colors.danger : colors.text}
        fill={isFavorite ? colors.danger : 'none'}
        size={22}
      />
    </FocusableCard>
  );
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  backdrop: {
    flexGrow: 1,
    justifyContent: isTV ? 'center' : 'flex-start',
    padding: isTV ? tvScreenMargin : spacing.lg,
  },
  scrim: { backgroundColor: colors.scrim80 },
  wash: { backgroundColor: colors.surfaceHero, opacity: 0.82 },
  back: {
    width: targets.mobile.minSize,
    height: targets.mobile.minSize,
    alignItems: 'center',
    justifyContent: 'center',
    marginBottom: spacing.lg,
    backgroundColor: colors.surfaceGlass,
  },
  card: {
    flexDirection: isTV ? 'row' : 'column',
    alignItems: isTV ? 'flex-start' : 'center',
    gap: isTV ? spacing.xxxl : spacing.xl,
    padding: isTV ? spacing.xxl : spacing.lg,
    borderWidth: 1,
    borderColor: colors.borderSoft,
    borderRadius: radii.xl,
    backgroundColor: colors.surfaceGlass,
  },
  poster: {
    alignItems: 'center',
    justifyContent: 'center',
    overflow: 'hidden',
    borderRadius: radii.md,
    backgroundColor: colors.elevated,
  },
  actions: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: isTV ? 'flex-start' : 'center',
    gap: spacing.md,
    marginVertical: spacing.sm,
  },
  heart: { alignItems: 'center', justifyContent: 'center', backgroundColor: colors.overlayControlSoft },
});

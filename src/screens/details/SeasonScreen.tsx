/*
 * Lists the seasons of the series in the route params and opens the chosen one. useSeasons
 * supplies the list and a status: while loading there is a spinner, and any other status goes to
 * NumberedList. Its empty scene offers another try after a failure and the way back otherwise. A
 * choice hands the whole season on to the Episode route, so that route need not look it up again.
 */
import { useTranslation } from 'react-i18next';
import { resolveLocalizedSeasonName } from '../../core/displayText/resolveLocalizedSeasonName';
import { stripCatalogDisplayPrefix } from '../../core/displayText/stripCatalogDisplayPrefix';
import { useTheme } from '../../core/theme/ThemeProvider';
import { TvEmptyScene, TvScreenShell } from '../../tv/kit';
import { ActivityIndicator, StyleSheet, useNavigation, useRoute, View } from '../../ui/ui';
import { NumberedList } from './NumberedList';
import type { EpisodeRouteParams, SeasonRouteParams } from './seriesRoutes';
import { useGoBackOrHome } from './useGoBackOrHome';
import { useSeasons } from './useSeasons';

const ROW_HEIGHT = 88;

/** The route "Season": the seasons of a series. */
export function SeasonScreenTV() {
  return (
    <TvScreenShell overscanSafe={false}>
      <SeasonScreen />
    </TvScreenShell>
  );
}

function SeasonScreen() {
  const { t } = useTranslation();
  const { accent } = useTheme();
  // The cast checks nothing at run time, so whoever navigates here has to pass a series; its name
  // is read without a guard below.
  const params = useRoute().params as unknown as SeasonRouteParams;
  const navigation = useNavigation();
  // Called above the early return for loading, as hooks must run in the same order on every
  // render. It also means that the back key works while the spinner shows.
  const goBack = useGoBackOrHome();
  const { seasons, status, providerId, retry } = useSeasons(params);
  if (status === 'loading') {
    return (
      <View style={styles.center}>
        <ActivityIndicator color={accent} size="large" />
      </View>
    );
  }
  const hasFailed = status === 'failed';
  return (
    <NumberedList
      empty={
        <TvEmptyScene
          actionLabel={t(hasFailed ? 'errorBoundary.retry' : 'back')}
          icon={hasFailed ? 'error-outline' : 'video-library'}
          message={t(hasFailed ? 'series.loadFailedHint' : 'series.noSeasonsHint')}
          onAction={hasFailed ? retry : goBack}
          title={t(hasFailed ? 'series.loadFailedTitle' : 'series.noSeasonsTitle')}
        />
      }
      iconName="chevron-right"
      items={seasons.map((season) => {
        const { id, seasonNumber: number, episodes } = season;
        const name = resolveLocalizedSeasonName(
          season.name,
          number,
          t('series.seasonName', { number: String(number) }),
        );
        return {
          key: String(id),
          number,
          name,
          detail: t('series.episodeCount', { count: episodes.length }),
          accessibilityLabel: t('series.seasonA11y', { name }),
          accessibilityHint: t('series.showEpisodesHint', { name }),
        };
      })}
      onBack={goBack}
      onSelect={(index) => {
        // NumberedList gets one item per season in the same order, so its index fits this array.
        // The check covers an index that a shorter list no longer has. providerId is spread last,
        // so the one that useSeasons worked out replaces that of the params, which may be
        // undefined.
        const season = seasons[index];
        if (season)
          navigation.navigate('Episode', { ...params, season, providerId } satisfies EpisodeRouteParams);
      }}
      rowHeight={ROW_HEIGHT}
      subtitle={t('tv.seasonsCount', { count: seasons.length })}
      title={stripCatalogDisplayPrefix(params.series.name)}
    />
  );
}

const styles = StyleSheet.create({ center: { flex: 1, alignItems: 'center', justifyContent: 'center' } });

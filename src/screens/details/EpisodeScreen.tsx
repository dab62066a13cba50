/*
 * Lists the episodes of one season and plays the chosen one. The season and its series arrive in
 * the route parameters, so nothing is loaded here. A press comes back from the list as an index,
 * which is turned into a stream, handed to the playback state and followed by the move to the
 * player. The group, content key and tab of the parameters travel on to the player.
 */
import { useTranslation } from 'react-i18next';
import { resolveLocalizedSeasonName } from '../../core/displayText/resolveLocalizedSeasonName';
import { colors } from '../../core/theme/colors';
import { spacing, typography } from '../../core/theme/designTokens';
import { episodeToPlaybackStream } from '../../library/playback/episodeToPlaybackStream';
import { navigateToPlayer, useIPTVPlayback } from '../../state';
import { TvScreenShell } from '../../tv/kit';
import { StyleSheet, Text, useNavigation, useRoute, View } from '../../ui/ui';
import { NumberedList } from './NumberedList';
import type { EpisodeRouteParams } from './seriesRoutes';
import { useGoBackOrHome } from './useGoBackOrHome';

const ROW_HEIGHT = 90;

/** The route "Episode": the episodes of a season. */
export function EpisodeScreenTV() {
  return (
    <TvScreenShell overscanSafe={false}>
      <EpisodeScreen />
    </TvScreenShell>
  );
}

function EpisodeScreen() {
  const { t } = useTranslation();
  const { season, series, providerId, returnGroupId, returnContentKey, returnTab } = useRoute()
    .params as unknown as EpisodeRouteParams;
  const { episodes, seasonNumber } = season;
  const navigation = useNavigation();
  const goBack = useGoBackOrHome();
  const { playStream } = useIPTVPlayback();

  function play(index: number): void {
    const episode = episodes[index];
    // An index outside the season's episodes plays nothing and leaves the screen where it is.
    if (!episode) return;
    // A copy, so the series of the route stays unchanged. The || also passes over an empty
    // provider id, which ?? would keep.
    const owner = { ...series, providerId: providerId || series.providerId };
    playStream(episodeToPlaybackStream(episode, owner, seasonNumber));
    navigateToPlayer(navigation, {
      returnGroupId,
      returnContentKey,
      returnTab: returnTab ?? 'series',
      returnScreen: 'Home',
      title: episode.name,
    });
  }
  const fallbackName = t('series.seasonName', { number: String(seasonNumber) });
  // The badge shows an episode's own number, and 0 counts as one. Only a missing or non-finite
  // number falls back to the place in the list, so the third episode without one shows 3. A press
  // still reports the index, not this number.
  return (
    <NumberedList
      empty={
        <View style={styles.empty}>
          <Text style={styles.title}>{t('series.noEpisodesTitle')}</Text>
          <Text style={styles.hint}>{t('series.noEpisodesHint')}</Text>
        </View>
      }
      iconName="play-arrow"
      items={episodes.map(({ id, name, episodeNumber }, index) => ({
        key: String(id),
        number: Number.isFinite(episodeNumber) ? episodeNumber : index + 1,
        name,
        accessibilityLabel: `${t('episode')}: ${name}`,
        accessibilityHint: t('playEpisodeHint', { name }),
      }))}
      onBack={goBack}
      onSelect={play}
      rowHeight={ROW_HEIGHT}
      subtitle={t('series.episodeCount', { count: episodes.length })}
      title={resolveLocalizedSeasonName(season.name, seasonNumber, fallbackName)}
    />
  );
}

const styles = StyleSheet.create({
  empty: { alignItems: 'center', gap: spacing.sm, padding: spacing.xxxl },
  title: { ...typography.title, color: colors.text, textAlign: 'center' },
  hint: { ...typography.body, color: colors.textDim, textAlign: 'center' },
});

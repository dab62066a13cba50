import type { ProviderProfile } from '../../core/providerProfile';
import {
  createLinkvaneEpisodeStreamResolver,
  createStalkerEpisodeStreamResolver,
  createXtreamEpisodeStreamResolver,
  type EpisodeStreamResolver,
} from './episodeStreamResolvers';
import type { SeriesSeason } from './normalizeSeriesInfoSeasons';
import {
  type LibrarySeriesItem,
  normalizeSeriesDetails,
  type SeriesDetails,
  type SeriesDetailsSource,
} from './seriesDetails';
import { loadProviderSeriesDetails, type SeriesDetailsRequest } from './seriesDetailsCache';

export interface SeriesDetailsQuestion
  extends Pick<
    SeriesDetailsRequest,
    'sourceItemId' | 'now' | 'forceRefresh' | 'isAwaited' | 'onRevalidated'
  > {
  provider: ProviderProfile;
  series: LibrarySeriesItem & { seasons?: SeriesSeason[] };
  /** Gives the provider's own reply, or null when there is none. */
  fetchRemote(): Promise<unknown>;
}

function sourceOf(
  provider: ProviderProfile,
  seriesId: string,
): { source: SeriesDetailsSource; episodeStreamResolver: EpisodeStreamResolver } {
  switch (provider.type) {
    case 'xtream':
      return { source: 'xtream-api', episodeStreamResolver: createXtreamEpisodeStreamResolver(provider) };
    case 'stalker':
      return {
        source: 'stalker-api',
        episodeStreamResolver: createStalkerEpisodeStreamResolver(provider, seriesId),
      };
    default:
      return { source: 'linkvane-api', episodeStreamResolver: createLinkvaneEpisodeStreamResolver() };
  }
}

/** Playlists bring their seasons along; every other provider is asked when a series is opened. */
export async function resolveSeriesDetails(question: SeriesDetailsQuestion): Promise<SeriesDetails | null> {
  const {
    provider,
    series,
    sourceItemId,
    now = Date.now(),
    fetchRemote,
    forceRefresh,
    isAwaited,
    onRevalidated,
  } = question;
  const seasons = series.seasons ?? [];
  if (seasons.length > 0 || provider.type === 'm3u') {
    const { name, description, cover, rating } = series;
    return {
      seriesMetadata: { name, description, cover, rating },
      seasons,
      source: 'embedded-m3u',
      completeness: seasons.length > 0 ? 'full' : 'partial',
      fetchedAt: now,
      stale: false,
    };
  }
  return loadProviderSeriesDetails({
    sourceId: provider.id,
    sourceItemId,
    now,
    forceRefresh,
    isAwaited,
    onRevalidated,
    async fetchRemote() {
      const payload = await fetchRemote();
      if (payload === null || payload === undefined) return null;
      return normalizeSeriesDetails({
        payload,
        provider,
        series,
        fetchedAt: now,
        ...sourceOf(provider, sourceItemId),
      });
    },
  });
}

import type { LibraryEpisode, LibrarySeries, ScopedIdentity } from '../libraryTypes';
import type { PlaybackStream } from './PlaybackStream';

/** Plays the episode from its beginning. What only the provider's details tell may be missing in the library's own. */
export function episodeToPlaybackStream(
  episode: LibraryEpisode & ScopedIdentity,
  series: Pick<LibrarySeries, 'id' | 'name' | 'providerId' | 'providerName' | 'cover' | 'isAdult'>,
  seasonNumber: number,
): PlaybackStream {
  const { id, name, streamUrl, episodeNumber, providerItemId, libraryKey, playbackLocator } = episode;
  return {
    id,
    name,
    type: 'series',
    url: streamUrl,
    providerId: episode.providerId || series.providerId,
    providerName: episode.providerName || series.providerName,
    providerItemId,
    libraryKey,
    icon: series.cover,
    isAdult: series.isAdult,
    seriesId: series.id,
    seriesName: series.name,
    episodeId: id,
    episodeName: name,
    episodeNumber,
    seasonNumber,
    playbackLocator,
  };
}

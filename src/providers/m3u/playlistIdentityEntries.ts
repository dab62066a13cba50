import type {
  LibraryChannel,
  LibraryKind,
  LibraryMovie,
  LibrarySection,
  LibrarySeries,
} from '../../library/libraryTypes';
import type { M3UIdentityEntry } from '../../library/playlistChanges/m3uIdentityAliases';
import {
  type M3UItemSource,
  resolveM3UItemIdentity,
  sourceOfEpisode,
} from '../../library/playlistIdentity/m3uItemIdentities';
import type { Identified, M3USeriesEpisodeEntry } from './playlistItems';

export const identityOfItem = (
  section: LibrarySection,
  { id, identity }: Identified & { id: string },
): M3UIdentityEntry => ({ section, identityKind: 'item', itemId: id, ...identity });

/** An episode is known by itself, and it also tells the address by which its series can be found. */
export function episodeIdentities(
  entry: Omit<M3USeriesEpisodeEntry, 'cover' | 'group' | 'categoryId'>,
): [M3UIdentityEntry, M3UIdentityEntry] {
  const { seriesId, seriesName, seriesSignature, seasonNumber, episode, identity } = entry;
  const ofSeries = { ...identity, metadataSignature: seriesSignature };
  const name = `${seriesName} S${seasonNumber}E${episode.episodeNumber}`;
  return [
    identityOfItem('series', { id: seriesId, identity: ofSeries }),
    { section: 'series', identityKind: 'episode', itemId: episode.id, name, ...identity },
  ];
}

type Named = Pick<LibrarySeries, 'name' | 'group' | 'categoryId'>;

const sourceOf = ({ name, group, categoryId }: Named, mediaType: LibraryKind, url = ''): M3UItemSource => ({
  name,
  group,
  groupId: categoryId,
  mediaType,
  url,
});

/** What a stored channel is known by. */
export const channelIdentity = (channel: LibraryChannel) =>
  identityOfItem('live', {
    id: channel.id,
    identity: resolveM3UItemIdentity({ ...sourceOf(channel, 'live', channel.url), tvgId: channel.tvgId }),
  });

export const movieIdentity = (movie: LibraryMovie) =>
  identityOfItem('vod', {
    id: movie.id,
    identity: resolveM3UItemIdentity(sourceOf(movie, 'movie', movie.streamUrl)),
  });

/** Those of a series and of all its episodes. A series has no address of its own. */
export function* seriesIdentities(series: LibrarySeries): Generator<M3UIdentityEntry> {
  const identity = resolveM3UItemIdentity(sourceOf(series, 'series'));
  yield identityOfItem('series', { id: series.id, identity });
  for (const { seasonNumber, episodes } of series.seasons) {
    for (const episode of episodes) {
      const source = sourceOf(series, 'series', episode.streamUrl);
      yield* episodeIdentities({
        seriesId: series.id,
        seriesName: series.name,
        seasonNumber,
        seriesSignature: identity.metadataSignature,
        episode,
        identity: resolveM3UItemIdentity(sourceOfEpisode(source, seasonNumber, episode.episodeNumber)),
      });
    }
  }
}

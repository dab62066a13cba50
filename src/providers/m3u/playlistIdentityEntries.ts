import type { M3UIdentityEntry } from '../../library/catalogue/m3uIdentityAliases';
import type { LibraryChannel, LibraryMovie, LibrarySection, LibrarySeries } from '../../library/libraryTypes';
import {
  getM3UItemMetadataSignature,
  type M3UItemSource,
} from '../../library/playlistIdentity/m3uItemIdentities';
import { canonicalizeM3UStreamUrl } from '../../library/playlistIdentity/streamLocator';
import type { M3USeriesEpisodeEntry, WithKeyName } from './playlistItems';

type Named = Pick<LibrarySeries, 'name' | 'group' | 'categoryId'> & WithKeyName;

const sourceOf = ({ name, keyName = name, group, categoryId }: Named) => ({
  name: keyName,
  group,
  groupId: categoryId,
});

function createEntry(
  section: LibrarySection,
  identityKind: 'item' | 'episode',
  itemId: string,
  source: M3UItemSource,
): M3UIdentityEntry {
  return {
    section,
    identityKind,
    itemId,
    locator: source.url && canonicalizeM3UStreamUrl(source.url),
    metadataSignature: getM3UItemMetadataSignature(source),
  };
}

export const channelIdentity = (channel: LibraryChannel & WithKeyName) =>
  createEntry('live', 'item', channel.id, {
    ...sourceOf(channel),
    url: channel.url,
    tvgId: channel.tvgId,
    mediaType: 'live',
  });

export const movieIdentity = (movie: LibraryMovie & WithKeyName) =>
  createEntry('vod', 'item', movie.id, { ...sourceOf(movie), url: movie.streamUrl, mediaType: 'movie' });

/** A series has no address of its own. */
export const seriesIdentity = (series: Pick<LibrarySeries, 'id'> & Named) =>
  createEntry('series', 'item', series.id, { ...sourceOf(series), url: '', mediaType: 'series' });

/** An episode is known by itself, and it also tells the address by which its series can be found. */
export function episodeIdentities(entry: M3USeriesEpisodeEntry): [M3UIdentityEntry, M3UIdentityEntry] {
  const { seriesId, seriesName, keyName = seriesName, group, categoryId, seasonNumber, episode } = entry;
  const { episodeNumber, streamUrl: url } = episode;
  const series = { group, groupId: categoryId, url, mediaType: 'series' } as const;
  const ofSeries = createEntry('series', 'item', seriesId, { ...series, name: keyName });
  return [
    ofSeries,
    {
      ...ofSeries,
      identityKind: 'episode',
      itemId: episode.id,
      metadataSignature: getM3UItemMetadataSignature({
        ...series,
        name: `${keyName} S${seasonNumber}E${episodeNumber}`,
        seasonNumber,
        episodeNumber,
      }),
    },
  ];
}

import type { ProviderProfile } from '../../core/providerProfile';
import type { ProviderPlaybackLocator } from '../../library/libraryTypes';
import { isJsonObject } from '../jsonObject';
import { getRawEpisodeId } from '../series/collectEpisodeRecords';
import { pickFirstString } from '../series/pickFirst';
import type { StalkerClient } from './createStalkerClient';
import { recallStalkerPlaybackCommand, rememberStalkerPlaybackCommand } from './playbackCommands';
import { createProfileClient, requireStalkerIdentity, type StalkerClientFactory } from './profileClient';

/** What of a stream to play tells the portal which item it is. */
export interface StreamToResolve {
  id: string;
  type: string;
  url: string;
  providerItemId?: string;
  categoryId?: string | number;
  seriesId?: string | number;
  episodeId?: string | number;
  direct_source?: string;
  playbackLocator?: ProviderPlaybackLocator;
}

function locatorOf(stream: StreamToResolve): ProviderPlaybackLocator {
  const categoryId = pickFirstString(stream.categoryId);
  const own = stream.playbackLocator;
  if (own?.source === 'stalker-api') return own.categoryId || !categoryId ? own : { ...own, categoryId };

  const remoteId = pickFirstString(stream.providerItemId, stream.episodeId, stream.id);
  if (!remoteId) throw new Error('stalker media id missing');
  const source = 'stalker-api';
  if (stream.type !== 'series') return { source, section: stream.type === 'live' ? 'live' : 'vod', remoteId };
  const seriesId = pickFirstString(stream.seriesId);
  return {
    source,
    section: 'series',
    remoteId,
    ...(categoryId && { categoryId }),
    ...(seriesId && { seriesId }),
    episodeId: pickFirstString(stream.episodeId) ?? remoteId,
  };
}

async function lookUpCommand(
  client: StalkerClient,
  { section, remoteId, categoryId, seriesId, episodeId }: ProviderPlaybackLocator,
  signal: AbortSignal,
): Promise<string | undefined> {
  if (section !== 'series') return client.getPlaybackCommand(section, remoteId, signal, categoryId);
  if (!seriesId || !episodeId) return undefined;
  const { episodes } = await client.getSeriesDetails(seriesId, signal);
  const episode = episodes.filter(isJsonObject).find((record) => {
    const id = getRawEpisodeId(record);
    return id === episodeId || id === remoteId;
  });
  return pickFirstString(episode?.cmd, episode?.command);
}

/**
 * Asks a Stalker portal for the short-lived address of a stream, just before it plays. Streams of other providers
 * come back as they are.
 */
export async function resolveProviderPlaybackStream<S extends StreamToResolve>(request: {
  stream: S;
  profile: ProviderProfile;
  signal: AbortSignal;
  clientFactory?: StalkerClientFactory;
}): Promise<S> {
  const { stream, profile, signal, clientFactory = createProfileClient } = request;
  if (profile.type !== 'stalker') return stream;
  requireStalkerIdentity(profile);
  let locator = locatorOf(stream);
  const client = clientFactory(profile, signal);
  rememberStalkerPlaybackCommand(profile, locator);

  if (!locator.command) {
    const command =
      recallStalkerPlaybackCommand(profile, locator) ?? (await lookUpCommand(client, locator, signal));
    if (command) locator = { ...locator, command };
    rememberStalkerPlaybackCommand(profile, locator);
  }
  const { section, remoteId, command, seriesId, episodeId, episodeNumber } = locator;
  const url = await client.createLink({
    section,
    mediaId: remoteId,
    command,
    seriesId,
    episodeId,
    episodeNumber,
    signal,
  });
  return { ...stream, url, direct_source: url, playbackLocator: locator };
}

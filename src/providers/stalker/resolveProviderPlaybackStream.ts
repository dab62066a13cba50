import type { ProviderProfile } from '../../core/providerProfile';
import { getPlaceInCategory } from '../../library/catalogue/catalogueReads';
import { kindOfSection } from '../../library/keys/librarySection';
import type { ProviderPlaybackLocator } from '../../library/libraryTypes';
import { isJsonObject } from '../jsonObject';
import { getRawEpisodeId } from '../series/collectEpisodeRecords';
import { pickFirstString } from '../series/pickFirst';
import type { StalkerClient } from './createStalkerClient';
import { recallStalkerPlaybackCommand, rememberStalkerPlaybackCommand } from './playbackCommands';
import { createProfileClient, requireStalkerIdentity, type StalkerClientFactory } from './profileClient';
import { invalidResponse, StalkerProviderError } from './StalkerProviderError';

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
  if (!remoteId) throw invalidResponse('stalker media id missing');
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

async function findEpisodeCommand(
  client: StalkerClient,
  { remoteId, seriesId, episodeId }: ProviderPlaybackLocator,
  signal: AbortSignal,
): Promise<string | undefined> {
  if (!seriesId || !episodeId) return undefined;
  const { episodes } = await client.getSeriesDetails(seriesId, signal);
  const episode = episodes.filter(isJsonObject).find((record) => {
    const id = getRawEpisodeId(record);
    return id === episodeId || id === remoteId;
  });
  const command = pickFirstString(episode?.cmd, episode?.command);
  if (command || !episode) return command;
  const seasonId = pickFirstString(episode.stalkerSeasonId);
  return client.getFileCommand({ titleId: seriesId, seasonId, episodeId }, signal);
}

interface FoundLink {
  command?: string;
  url: string;
}

type AskForLink = (command?: string) => Promise<FoundLink>;

/** So long people wait before the portal is asked whether it needs the command at all. */
const FIRST_PAGES = 10;

/** Asks for the link of an item whose command nobody remembers. */
async function findLink(
  client: StalkerClient,
  providerId: string,
  locator: ProviderPlaybackLocator,
  askForLink: AskForLink,
  signal: AbortSignal,
): Promise<FoundLink> {
  const { section, remoteId, categoryId } = locator;
  if (section === 'series') return askForLink(await findEpisodeCommand(client, locator, signal));
  const place = await getPlaceInCategory(providerId, kindOfSection(section), remoteId);
  const find = (search: { pages?: number; seen?: number }) =>
    client.getPlaybackCommand(section, remoteId, signal, categoryId, { place, ...search });
  let command = await find({ pages: FIRST_PAGES });
  try {
    return await askForLink(command);
  } catch (error) {
    if (command || signal.aborted) throw error;
    command = await find({ seen: FIRST_PAGES });
    if (!command) throw error;
    return askForLink(command);
  }
}

/**
 * Asks a Stalker portal for the short-lived address of a stream, just before it plays. Streams of other providers
 * come back as they are.
 */
export async function resolveProviderPlaybackStream<S extends StreamToResolve>(request: {
  stream: S;
  profile: ProviderProfile;
  signal: AbortSignal;
  /** Of an address that has ended. Another television may have the portal by now: it is not to lose it for that. */
  isRenewal?: boolean;
  clientFactory?: StalkerClientFactory;
}): Promise<S> {
  const { stream, profile, signal, isRenewal } = request;
  const { clientFactory = () => createProfileClient(profile, { renewal: isRenewal ? 'never' : 'atOnce' }) } =
    request;
  if (profile.type !== 'stalker') return stream;
  requireStalkerIdentity(profile);
  const locator = locatorOf(stream);
  const client = clientFactory(profile, signal);
  rememberStalkerPlaybackCommand(profile, locator);

  const { section, remoteId, seriesId, episodeId, episodeNumber } = locator;
  const item = { section, mediaId: remoteId, seriesId, episodeId, episodeNumber, signal };
  const askForLink: AskForLink = async (command) => {
    try {
      return { command, url: await client.createLink({ ...item, command }) };
    } catch (error) {
      const isNowhere = error instanceof StalkerProviderError && error.code === 'invalid-response';
      if (section !== 'vod' || !command || !isNowhere) throw error;
      const file = await client.getFileCommand({ titleId: remoteId }, signal).catch(() => undefined);
      if (!file) throw error;
      return { command: file, url: await client.createLink({ ...item, command: file }) };
    }
  };
  const known = locator.command ?? recallStalkerPlaybackCommand(profile, locator);
  const { command, url } = await (known
    ? askForLink(known)
    : findLink(client, profile.id, locator, askForLink, signal));
  const playbackLocator = command ? { ...locator, command } : locator;
  rememberStalkerPlaybackCommand(profile, playbackLocator);
  return { ...stream, url, direct_source: url, playbackLocator };
}

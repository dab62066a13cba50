import { withoutTrailing } from '../../core/providerAddresses/withoutTrailing';
import type { ProviderProfile } from '../../core/providerProfile';
import type { ProviderPlaybackLocator } from '../../library/libraryTypes';
import type { JsonObject } from '../jsonObject';
import { getDirectAddress } from './collectEpisodeRecords';
import { pickFirstString, textValue } from './pickFirst';

export interface EpisodeStreamQuestion {
  provider: ProviderProfile;
  episodeRecord: JsonObject;
  rawEpisodeId: string;
  providerItemId: string;
  containerExtension: string;
}

/** Gives the address of an episode, or the locator by which the portal finds it. */
export type EpisodeStreamResolver = (
  question: EpisodeStreamQuestion,
) => string | { streamUrl: string; playbackLocator?: ProviderPlaybackLocator } | null | undefined;

export function createXtreamEpisodeStreamResolver(profile: ProviderProfile): EpisodeStreamResolver {
  const server = withoutTrailing((profile.url || profile.serverUrl || '').trim(), '/');
  const login = [profile.username ?? '', profile.password ?? ''].map(encodeURIComponent).join('/');
  return ({ providerItemId, containerExtension }) =>
    `${server}/series/${login}/${encodeURIComponent(providerItemId)}.${encodeURIComponent(containerExtension)}`;
}

export function createLinkvaneEpisodeStreamResolver(): EpisodeStreamResolver {
  return ({ episodeRecord }) => getDirectAddress(episodeRecord);
}

export function createStalkerEpisodeStreamResolver(
  _profile: ProviderProfile,
  seriesId: string,
): EpisodeStreamResolver {
  return ({ episodeRecord: record, providerItemId }) => {
    const episodeId = providerItemId.trim();
    if (!episodeId || episodeId === '0') return null;
    const seasonId = textValue(record.stalkerSeasonId);
    const number = record.stalkerEpisodeNumber;
    const episodeNumber =
      Number.isSafeInteger(number) && (number as number) > 0 ? (number as number) : undefined;
    const isOfSeason = seasonId !== undefined && episodeNumber !== undefined;
    const command = pickFirstString(record.cmd, record.command);
    return {
      streamUrl: '',
      playbackLocator: {
        source: 'stalker-api',
        section: 'series',
        remoteId: isOfSeason ? seasonId : providerItemId,
        ...(command && { command }),
        seriesId,
        episodeId: providerItemId,
        ...(isOfSeason && { episodeNumber }),
      },
    };
  };
}

import { fetchWithProxy } from '../../core/http/fetchWithProxy';
import { logger } from '../../core/logging/logger';
import type { ProviderProfile } from '../../core/providerProfile';
import { getSeriesById } from '../../library/catalogue/catalogueReads';
import { parseLibraryKey } from '../../library/keys/libraryKey';
import type { HttpTurn } from '../../native/httpClient';
import { resolveLinkvaneConfig } from '../../providers/linkvane/resolveLinkvaneConfig';
import { resolveSeriesDetails } from '../../providers/series/resolveSeriesDetails';
import type { SeriesDetails } from '../../providers/series/seriesDetails';
import { createProfileClient, requireStalkerIdentity } from '../../providers/stalker/profileClient';
import { getXtreamUserInfo } from '../../providers/xtream/userInfo';
import { buildXtreamAuthUrl } from '../../providers/xtream/xtreamSignIn';
import type { StateReads } from '../StateReads';

/** The address of the player API with its login; actions are added to it with "&action=". */
async function getPlayerApiAddress(provider: ProviderProfile): Promise<string> {
  if (provider.type === 'linkvane') return (await resolveLinkvaneConfig(provider.url ?? '')).apiBase;
  const address = provider.url || provider.serverUrl;
  if (!address) throw new Error('Server URL is missing from profile');
  return buildXtreamAuthUrl(address, provider.username, provider.password);
}

/** The reply to a question about one item; `null` when there is none that can be read. */
async function askPlayerApi(
  provider: ProviderProfile,
  question: string,
  itemId: string,
  failure: string,
  turn?: HttpTurn,
): Promise<unknown> {
  const address = await getPlayerApiAddress(provider);
  try {
    const url = `${address}&action=${question}=${encodeURIComponent(itemId)}`;
    const reply = await fetchWithProxy(url, { turn });
    const answer = reply.ok ? await reply.json() : null;
    // An account that has ended gets its sign-in, whatever it asks.
    return getXtreamUserInfo(answer) ? null : answer;
  } catch (error) {
    logger.error(failure, error);
    return null;
  }
}

async function fetchSeriesInfo(
  provider: ProviderProfile,
  seriesId: string,
  turn?: HttpTurn,
): Promise<unknown> {
  if (provider.type !== 'stalker') {
    return askPlayerApi(provider, 'get_series_info&series_id', seriesId, 'Failed to get series info:', turn);
  }
  requireStalkerIdentity(provider);
  // Whoever passes a series takes the portal from no other television.
  const renewal = turn === 'later' ? 'never' : 'atOnce';
  return createProfileClient(provider, { renewal }).getSeriesDetails(seriesId);
}

export interface SeriesDetailsOptions {
  forceRefresh?: boolean;
  /** "later" where nobody waits for them. */
  turn?: HttpTurn;
  /** After a stale answer, as soon as there is a fresh one. */
  onRevalidated?(details: SeriesDetails): void;
}

/** Asks providers for what their catalogues do not hold. */
export class ProviderDataActions {
  readonly #state;

  constructor(state: Pick<StateReads, 'getProfiles' | 'getCurrentProfile'>) {
    this.#state = state;
  }

  readonly getSeriesDetails = async (
    id: string,
    providerId?: string,
    { turn, ...options }: SeriesDetailsOptions = {},
  ): Promise<SeriesDetails | null> => {
    const { provider, itemId } = this.#find(id, providerId);
    const sourceItemId = itemId.trim();
    if (!sourceItemId || !provider) return null;
    const series = await getSeriesById(provider.id, sourceItemId);
    if (!series && provider.type === 'm3u') return null;
    const unknownSeries = {
      id,
      providerId: provider.id,
      providerItemId: sourceItemId,
      name: sourceItemId,
      group: '',
      seasons: [],
    };
    return resolveSeriesDetails({
      ...options,
      isAwaited: turn !== 'later',
      provider,
      series: series ?? unknownSeries,
      sourceItemId,
      fetchRemote: () => fetchSeriesInfo(provider, sourceItemId, turn),
    });
  };

  /** The provider's own reply. */
  readonly getVodInfo = async (id: string, providerId?: string): Promise<unknown> => {
    const { provider, itemId } = this.#find(id, providerId);
    if (provider?.type !== 'xtream' && provider?.type !== 'linkvane') return null;
    return askPlayerApi(provider, 'get_vod_info&vod_id', itemId, 'Failed to get VOD info:');
  };

  /** A library key names its own provider, whatever the caller thinks. */
  #find(id: string, fallbackProviderId?: string): { provider?: ProviderProfile | null; itemId: string } {
    const key = parseLibraryKey(id);
    const providerId = key?.providerId ?? fallbackProviderId;
    const provider = providerId
      ? this.#state.getProfiles().find((profile) => profile.id === providerId)
      : this.#state.getCurrentProfile();
    return { provider, itemId: key?.itemId ?? id };
  }
}

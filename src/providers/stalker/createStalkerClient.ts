import { stalkerPortalCandidates } from '../../core/providerAddresses/stalkerAddresses';
import type { PlaceInCategory } from '../../library/catalogue/catalogueReads';
import type { LibrarySection } from '../../library/libraryTypes';
import { clock } from '../../native/clock';
import { fetchCategories, fetchOrderedList } from './catalogueRequests';
import { findPlaybackCommand } from './findPlaybackCommand';
import { PortalConnection, type RenewalManner, type StalkerDevice } from './PortalConnection';
import { type OperationScope, PortalRequests } from './PortalRequests';
import { fetchFileCommand, fetchPlaybackLink, type PlaybackLinkRequest } from './playbackLink';
import { type EpgInfoRequest, fetchChannelGuide, fetchEpgInfo } from './portalGuide';
import { createPortalTransport, type PortalFetch } from './portalTransport';
import { fetchSeriesEpisodes } from './seriesEpisodes';

export const STALKER_DEFAULT_OVERALL_TIMEOUT_MS = 120_000;

export interface StalkerClientOptions extends StalkerDevice {
  /** The address of the portal or of its endpoint. */
  portalUrl: string;
  fetchImpl?: PortalFetch;
  maxResponseBytes?: number;
  maxPages?: number;
  /** For each purpose: sign-in, each section, the guide. */
  maxRequests?: number;
  requestTimeoutMs?: number;
  overallTimeoutMs?: number;
  timezone?: string;
  renewal?: RenewalManner;
}

export type StalkerClient = ReturnType<typeof createStalkerClient>;

function getTimezone(): string {
  try {
    return Intl.DateTimeFormat().resolvedOptions().timeZone || 'UTC';
  } catch {
    return 'UTC';
  }
}

/**
 * Speaks to one portal as one device, for one piece of work: what it may ask for is counted over its whole life.
 * Fails with "invalid-portal-url"; its operations fail with a `StalkerProviderError`.
 */
export function createStalkerClient(options: StalkerClientOptions) {
  const {
    portalUrl,
    fetchImpl,
    maxResponseBytes = 4_194_304,
    maxPages = 100,
    maxRequests = 512,
    requestTimeoutMs = 15_000,
    overallTimeoutMs = STALKER_DEFAULT_OVERALL_TIMEOUT_MS,
    timezone = getTimezone(),
    renewal = 'atOnce',
    ...device
  } = options;
  const endpoints = stalkerPortalCandidates(portalUrl);
  const transport = createPortalTransport(maxResponseBytes, fetchImpl);
  const { macAddress } = device;
  const requests = new PortalRequests({ macAddress, transport, maxRequests, requestTimeoutMs, timezone });
  const portal = new PortalConnection({ endpoints, device, requests, renewal });
  const scopeOf = (
    signal?: AbortSignal,
    deadline = clock.monotonicNow() + overallTimeoutMs,
  ): OperationScope => ({
    signal,
    deadline,
  });

  return {
    endpoints,
    maxPages,
    overallTimeoutMs,
    getSession: () => portal.session,
    getRequestCount: () => requests.count,

    /** Always signs in, though there may be a session: it tells whether the portal takes the device. */
    authenticate: (signal?: AbortSignal, deadline?: number) => portal.authenticate(scopeOf(signal, deadline)),

    /** Signs in only where the portal has forgotten the device. */
    connect: (signal?: AbortSignal) => portal.connect(scopeOf(signal)),

    getCategories: (section: LibrarySection, signal?: AbortSignal, deadline?: number) =>
      fetchCategories(portal.call, section, scopeOf(signal, deadline)),

    /** With `search` only what is called so: all portals know it for films and series. */
    getOrderedList: (
      section: LibrarySection,
      categoryId: string,
      page: number,
      signal?: AbortSignal,
      deadline?: number,
      search?: string,
    ) => fetchOrderedList(portal.call, section, categoryId, page, scopeOf(signal, deadline), search),

    /** On so many pages, all that are allowed unless told otherwise; `seen` of them were looked through before. */
    getPlaybackCommand: async (
      section: LibrarySection,
      mediaId: string,
      signal?: AbortSignal,
      categoryId?: string,
      { place, pages = maxPages, seen }: { place?: PlaceInCategory; pages?: number; seen?: number } = {},
    ) => {
      if (!categoryId) return undefined;
      const item = { section, mediaId, categoryId, place };
      return findPlaybackCommand(portal.call, item, { pages, seen }, scopeOf(signal));
    },

    getSeriesDetails: async (seriesId: string, signal?: AbortSignal) => ({
      episodes: await fetchSeriesEpisodes(portal.call, seriesId, maxPages, scopeOf(signal)),
    }),

    createLink: ({ signal, ...link }: PlaybackLinkRequest & { signal?: AbortSignal }) =>
      fetchPlaybackLink(portal.call, link, scopeOf(signal)),

    /** Of a film, or of an episode. */
    getFileCommand: (title: Parameters<typeof fetchFileCommand>[1], signal?: AbortSignal) =>
      fetchFileCommand(portal.call, title, scopeOf(signal)),

    getChannelGuide: (channelId: string, signal?: AbortSignal) =>
      fetchChannelGuide(portal.call, channelId, () => scopeOf(signal)),

    getEpgInfo: (request: EpgInfoRequest) => fetchEpgInfo(portal, requests, request, overallTimeoutMs),
  };
}

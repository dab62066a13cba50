import { clock } from '../../native/clock';
import type { JsonObject } from '../jsonObject';
import { readReply } from './portalReply';
import type { PortalTransport } from './portalTransport';
import { StalkerProviderError } from './StalkerProviderError';

const MAX_GUIDE_REQUESTS = 80;

/** What requests are counted under. */
export type PortalBudget = 'auth' | 'live' | 'vod' | 'series' | 'epg';

/** How far an operation may go. */
export interface OperationScope {
  signal?: AbortSignal;
  /** By `clock.monotonicNow()`: boxes whose clock has no battery set the time on by hours once they are online. */
  deadline: number;
  /** For a reply that may be longer than others. */
  maxResponseBytes?: number;
}

/** They go out in their order; those without a value are left out. */
export type PortalParameters = Record<string, string | number | undefined>;

export interface PortalRequest {
  endpoint: string;
  action: string;
  parameters?: PortalParameters;
  budget: PortalBudget;
  token?: string;
  /** In which the portal tells times. */
  timezone?: string;
}

export interface PortalRequestsOptions {
  macAddress: string;
  transport: PortalTransport;
  maxRequests: number;
  requestTimeoutMs: number;
  timezone: string;
}

export const cancelled = () => new StalkerProviderError('cancelled', 'provider request cancelled');

function buildUrl({ endpoint, action, parameters = {} }: PortalRequest): string {
  const url = new URL(endpoint);
  const query = url.searchParams;
  query.set('type', 'stb');
  query.set('action', action);
  query.set('JsHttpRequest', '1-xml');
  for (const [name, value] of Object.entries(parameters)) {
    if (value !== undefined) query.set(name, String(value));
  }
  return url.href;
}

/** Asks as a set-top box does, and keeps every request within time, size and number. */
export class PortalRequests {
  count = 0;
  readonly #started = new Map<PortalBudget, number>();
  readonly #options;

  constructor(options: PortalRequestsOptions) {
    this.#options = options;
  }

  left(budget: PortalBudget): number {
    const { maxRequests } = this.#options;
    const limit = budget === 'epg' ? Math.min(maxRequests, MAX_GUIDE_REQUESTS) : maxRequests;
    return limit - (this.#started.get(budget) ?? 0);
  }

  async send(
    request: PortalRequest,
    { signal, deadline, maxResponseBytes }: OperationScope,
  ): Promise<JsonObject> {
    const { budget, token } = request;
    if (signal?.aborted) throw cancelled();
    const timeLeft = deadline - clock.monotonicNow();
    if (timeLeft <= 0) throw new StalkerProviderError('timeout', 'provider operation timed out');
    if (this.left(budget) <= 0) throw new StalkerProviderError('limit', 'provider request budget exceeded');
    this.#started.set(budget, (this.#started.get(budget) ?? 0) + 1);
    this.count += 1;

    const { macAddress, transport, requestTimeoutMs, timezone } = this.#options;
    const limit = new AbortController();
    // A long reply takes its time.
    const limitMs = maxResponseBytes ? timeLeft : Math.min(requestTimeoutMs, timeLeft);
    const stopTimer = clock.setTimer(() => limit.abort(), limitMs);
    const failWith = (message: string) => (error: unknown) => {
      if (error instanceof StalkerProviderError) throw error;
      if (signal?.aborted) throw cancelled();
      if (limit.signal.aborted) throw new StalkerProviderError('timeout', 'provider request timed out');
      throw new StalkerProviderError('network', message);
    };
    try {
      const reply = await transport(buildUrl(request), {
        signal: signal ? AbortSignal.any([signal, limit.signal]) : limit.signal,
        maxBytes: maxResponseBytes,
        headers: {
          Accept: 'application/json, text/javascript, */*; q=0.01',
          Cookie: `mac=${macAddress}; stb_lang=en; timezone=${request.timezone ?? timezone}`,
          'User-Agent': 'Mozilla/5.0',
          'X-User-Agent': 'Model: MAG254; Link: Ethernet',
          ...(token && { Authorization: `Bearer ${token}` }),
        },
      }).catch(failWith('provider network request failed'));
      const text = await reply.readText().catch(failWith('provider response could not be read'));
      return readReply(reply.status, text);
    } finally {
      stopTimer();
    }
  }
}

import {
  isStalkerSessionExpiredMessage,
  normalizeStalkerMediaId,
} from '../../core/providerAddresses/stalkerIds';
import { untilAborted } from '../../core/timing/stopTogether';
import { clock } from '../../native/clock';
import { isJsonObject, type JsonObject } from '../jsonObject';
import { rememberSignIn, type StalkerSession, sessionsOf, waitForOtherSignIn } from './portalSessions';
import type { PortalTransport } from './portalTransport';
import { invalidResponse, isStalkerAuthError, StalkerProviderError } from './StalkerProviderError';

const MAX_GUIDE_REQUESTS = 80;

export interface StalkerDevice {
  macAddress: string;
  deviceId: string;
  deviceId2: string;
  serialNumber: string;
}

/** What requests are counted under. */
export type PortalBudget = 'auth' | 'live' | 'vod' | 'series' | 'epg';

/** How far an operation may go. */
export interface OperationScope {
  signal?: AbortSignal;
  /** Milliseconds since the epoch. */
  deadline: number;
  /** For a reply that may be longer than others. */
  maxResponseBytes?: number;
}

/** They go out in their order; those without a value are left out. */
export type PortalParameters = Record<string, string | number | undefined>;

/** Asks the portal as a signed-in device. */
export type PortalCall = (
  action: string,
  parameters: PortalParameters,
  budget: PortalBudget,
  scope: OperationScope,
) => Promise<JsonObject>;

export interface PortalConnectionOptions {
  endpoints: readonly string[];
  device: StalkerDevice;
  transport: PortalTransport;
  maxRequests: number;
  requestTimeoutMs: number;
  timezone: string;
  tellsRefusals?: boolean;
}

function buildUrl(endpoint: string, action: string, parameters: PortalParameters): string {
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

function errorTextOf({ js }: JsonObject): unknown {
  return isJsonObject(js) ? (js.error ?? js.message) : js;
}

function readReply(status: number, text: string): JsonObject {
  const isSuccess = status >= 200 && status < 300;
  const authFailure = () => new StalkerProviderError('auth', 'provider authentication failed', status);
  const httpFailure = () => new StalkerProviderError('http', 'provider HTTP request failed', status);
  if (status === 401 || status === 403) throw authFailure();
  let reply: unknown;
  try {
    reply = JSON.parse(text);
  } catch {
    if (!isSuccess) throw httpFailure();
    // Many portals refuse an expired token with this one line, without JSON around it.
    throw isStalkerSessionExpiredMessage(text)
      ? authFailure()
      : invalidResponse('provider returned invalid JSON');
  }
  const record = isJsonObject(reply) ? reply : {};
  if (isStalkerSessionExpiredMessage(errorTextOf(record))) throw authFailure();
  if (!isSuccess) throw httpFailure();
  return record;
}

const refusalOf = ({ status }: StalkerProviderError) =>
  new StalkerProviderError('refused', 'provider refused a request', status);

const cancelled = () => new StalkerProviderError('cancelled', 'provider request cancelled');

/** Signs in as one device and keeps every request within time, size and number. */
export class PortalConnection {
  requestCount = 0;
  /** Or waited for somebody who did. */
  hasSignedIn = false;
  readonly #started = new Map<PortalBudget, number>();
  /** Ask once more for what the portal gave last, by action: some need a session, others do not. */
  readonly #given = new Map<string, (session: StalkerSession, scope: OperationScope) => Promise<unknown>>();
  /** As long as nothing else has come, the next session would get no more than this one. */
  #refusedWhenNew: StalkerSession | undefined;
  readonly #options;
  readonly #key: string;
  readonly #shared;

  constructor(options: PortalConnectionOptions) {
    this.#options = options;
    this.#key = JSON.stringify([options.endpoints, options.device]);
    this.#shared = sessionsOf(this.#key);
  }

  /** The one that all parts of the app use for this device. */
  get session(): StalkerSession | undefined {
    return this.#shared.latest;
  }

  requestsLeft(budget: PortalBudget): number {
    const { maxRequests } = this.#options;
    const limit = budget === 'epg' ? Math.min(maxRequests, MAX_GUIDE_REQUESTS) : maxRequests;
    return limit - (this.#started.get(budget) ?? 0);
  }

  /** Two sign-ins at once would refuse each other: one serves all, also when its caller no longer waits. */
  async authenticate({ signal, deadline }: OperationScope): Promise<StalkerSession> {
    if (signal?.aborted) throw cancelled();
    const shared = this.#shared;
    shared.next ??= this.#tryEndpoints({ deadline }).finally(() => {
      shared.next = undefined;
    });
    const wait = signal ? untilAborted(signal, shared.next) : shared.next;
    const session = await wait.catch((error) => {
      throw signal?.aborted ? cancelled() : error;
    });
    this.hasSignedIn = true;
    return session;
  }

  /** Makes sure that the portal still knows the device, and signs in when it does not. */
  async connect(scope: OperationScope): Promise<void> {
    if (this.session) await this.call('get_profile', this.#identity, 'auth', scope);
    else await this.#takeSession(scope);
  }

  /** A portal may forget a session at any time: it is asked once more after a new sign-in, whoever made it. */
  readonly call: PortalCall = async (action, parameters, budget, scope) => {
    const shared = this.#shared;
    const ask = ({ endpoint, token }: StalkerSession, scope: OperationScope) =>
      this.#request(endpoint, action, parameters, budget, scope, token);
    for (let hasRenewed = false; ; ) {
      const session = await this.#takeSession(scope);
      try {
        const reply = await ask(session, scope);
        this.#given.set(action, ask);
        return reply;
      } catch (error) {
        if (!isStalkerAuthError(error)) throw error;
        const isKnown = await this.#isStillKnown(session, action, scope);
        if (isKnown ?? session === this.#refusedWhenNew) throw refusalOf(error);
        if (shared.latest === session) await waitForOtherSignIn(shared, scope.signal);
        if (shared.latest !== session) continue;
        if (hasRenewed && !shared.next) {
          if (!this.#options.tellsRefusals || isKnown === false) throw error;
          this.#refusedWhenNew = session;
          throw refusalOf(error);
        }
        hasRenewed = true;
        shared.latest = undefined;
      }
    }
  };

  /** Whether a session to which something was refused still gets what it got before; nothing when that was nothing. */
  async #isStillKnown(
    session: StalkerSession,
    action: string,
    scope: OperationScope,
  ): Promise<boolean | undefined> {
    const askAgain = this.#options.tellsRefusals && this.#given.get(action);
    if (!askAgain) return undefined;
    return askAgain(session, scope).then(
      () => true,
      () => false,
    );
  }

  async #takeSession(scope: OperationScope): Promise<StalkerSession> {
    const shared = this.#shared;
    if (shared.latest) return shared.latest;
    try {
      return await this.authenticate(scope);
    } catch (error) {
      if (!isStalkerAuthError(error)) throw error;
      // Somebody else may have signed in between the two steps of this sign-in.
      if (!shared.latest) await waitForOtherSignIn(shared, scope.signal);
      if (!shared.latest) throw error;
      return shared.latest;
    }
  }

  get #identity(): PortalParameters {
    const { deviceId, deviceId2, serialNumber } = this.#options.device;
    return { device_id: deviceId, device_id2: deviceId2, sn: serialNumber, stb_type: 'MAG254' };
  }

  /** Tries the endpoints one after another. */
  async #tryEndpoints(scope: OperationScope): Promise<StalkerSession> {
    let failure: unknown = invalidResponse('provider handshake failed');
    for (const endpoint of this.#options.endpoints) {
      try {
        const session = await this.#signIn(endpoint, scope);
        rememberSignIn(this.#key, session);
        return session;
      } catch (error) {
        if (error instanceof StalkerProviderError && ['cancelled', 'timeout'].includes(error.code))
          throw error;
        // A portal that knows the device and refuses it says more than the endpoints that do not exist.
        if (!isStalkerAuthError(failure)) failure = error;
      }
    }
    throw failure;
  }

  async #signIn(endpoint: string, scope: OperationScope): Promise<StalkerSession> {
    const handshake = await this.#request(endpoint, 'handshake', {}, 'auth', scope);
    const greeting = isJsonObject(handshake.js) ? handshake.js : {};
    const given = greeting.token ?? (isJsonObject(greeting.data) ? greeting.data.token : undefined);
    const token = typeof given === 'string' ? given.trim() : '';
    if (!token) throw invalidResponse('provider handshake returned no token');

    const { js: profile } = await this.#request(
      endpoint,
      'get_profile',
      this.#identity,
      'auth',
      scope,
      token,
    );
    if (!isJsonObject(profile) || !(normalizeStalkerMediaId(profile) || typeof profile.login === 'string')) {
      throw invalidResponse('provider profile is invalid');
    }
    return { endpoint, token, profile };
  }

  async #request(
    endpoint: string,
    action: string,
    parameters: PortalParameters,
    budget: PortalBudget,
    { signal, deadline, maxResponseBytes }: OperationScope,
    token?: string,
  ): Promise<JsonObject> {
    if (signal?.aborted) throw cancelled();
    const timeLeft = deadline - Date.now();
    if (timeLeft <= 0) throw new StalkerProviderError('timeout', 'provider operation timed out');
    if (this.requestsLeft(budget) <= 0) {
      throw new StalkerProviderError('limit', 'provider request budget exceeded');
    }
    this.#started.set(budget, (this.#started.get(budget) ?? 0) + 1);
    this.requestCount += 1;

    const { device, timezone, transport, requestTimeoutMs } = this.#options;
    const limit = new AbortController();
    const stopTimer = clock.setTimer(() => limit.abort(), Math.min(requestTimeoutMs, timeLeft));
    const failWith = (message: string) => (error: unknown) => {
      if (error instanceof StalkerProviderError) throw error;
      if (signal?.aborted) throw cancelled();
      if (limit.signal.aborted) throw new StalkerProviderError('timeout', 'provider request timed out');
      throw new StalkerProviderError('network', message);
    };
    try {
      const reply = await transport(buildUrl(endpoint, action, parameters), {
        signal: signal ? AbortSignal.any([signal, limit.signal]) : limit.signal,
        maxBytes: maxResponseBytes,
        headers: {
          Accept: 'application/json, text/javascript, */*; q=0.01',
          Cookie: `mac=${device.macAddress}; stb_lang=en; timezone=${timezone}`,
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

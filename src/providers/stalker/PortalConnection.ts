import { delay } from '../../core/timing/delay';
import { untilAborted } from '../../core/timing/stopTogether';
import { clock } from '../../native/clock';
import type { JsonObject } from '../jsonObject';
import {
  cancelled,
  type OperationScope,
  type PortalBudget,
  type PortalParameters,
  type PortalRequests,
} from './PortalRequests';
import { readProfile, readToken } from './portalReply';
import {
  rememberSignIn,
  type StalkerSession,
  sessionsOf,
  waitForOtherSignIn,
  waitForSession,
} from './portalSessions';
import {
  invalidResponse,
  isStalkerAuthError,
  isStalkerSilence,
  StalkerProviderError,
} from './StalkerProviderError';

export interface StalkerDevice {
  macAddress: string;
  deviceId: string;
  deviceId2: string;
  serialNumber: string;
}

/** Asks the portal as a signed-in device. */
export type PortalCall = (
  action: string,
  parameters: PortalParameters,
  budget: PortalBudget,
  scope: OperationScope,
) => Promise<JsonObject>;

/**
 * When to sign in where the session has ended, which ends that of another television and often what it plays: at once for
 * people who wait, in turns for what runs by itself, and never for what people do without.
 */
export type RenewalManner = 'atOnce' | 'inTurns' | 'never';

export interface PortalConnectionOptions {
  endpoints: readonly string[];
  device: StalkerDevice;
  requests: PortalRequests;
  renewal: RenewalManner;
}

/** Whoever has ended a session so soon after its sign-in reads as well, and gets this long for it. */
const TURN_MS = 60_000;
const SOON_MS = 300_000;

const LONGEST_STEP_ASIDE_MS = 1_000;

/** For one question. Of two people who press at the same moment, both are to see something. */
const MOST_RENEWALS: Record<RenewalManner, number> = { atOnce: 3, inTurns: 1, never: 0 };

const busy = () => new StalkerProviderError('busy', 'provider session was taken by another device');

/** Portals answer a lost session with words, or with nothing. */
const mayBeLost = (error: unknown): error is StalkerProviderError =>
  isStalkerAuthError(error) || isStalkerSilence(error);

/** Keeps one device signed in, with as few sign-ins as can be. */
export class PortalConnection {
  #renewedAt = Number.NEGATIVE_INFINITY;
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

  /** Two sign-ins at once would refuse each other: one serves all, also when its caller no longer waits. */
  async authenticate({ signal, deadline }: OperationScope): Promise<StalkerSession> {
    if (signal?.aborted) throw cancelled();
    const shared = this.#shared;
    shared.next ??= this.#tryEndpoints({ deadline }).finally(() => {
      shared.next = undefined;
    });
    const wait = signal ? untilAborted(signal, shared.next) : shared.next;
    return wait.catch((error) => {
      throw signal?.aborted ? cancelled() : error;
    });
  }

  /** Makes sure that the portal knows the device, and signs in when it does not. */
  async connect(scope: OperationScope): Promise<StalkerSession> {
    const { session } = this;
    if (session && !(await this.#isKnown(session, scope))) await this.#leave(session, scope);
    return this.#takeSession(scope);
  }

  /**
   * A portal that refuses something, or has nothing to say, may have forgotten the session: it does not tell, and is asked for
   * the profile of the device. Where that comes the answer was meant, else it is asked once more after a new sign-in.
   */
  readonly call: PortalCall = async (action, parameters, budget, scope) => {
    let vouchedFor: StalkerSession | undefined;
    for (let renewals = 0; ; ) {
      const session = await this.#takeSession(scope);
      const { endpoint, token, profile } = session;
      // Most shift all times by the hours between this time zone and their own.
      const timezone = typeof profile.default_timezone === 'string' ? profile.default_timezone : undefined;
      try {
        const request = { endpoint, action, parameters, budget, token, timezone: timezone || undefined };
        return await this.#options.requests.send(request, scope);
      } catch (error) {
        if (!mayBeLost(error)) throw error;
        if (this.session !== session) continue;
        const isSure = session === vouchedFor;
        if (!isSure && !(await this.#isKnown(session, scope))) {
          if (renewals >= MOST_RENEWALS[this.#options.renewal]) throw busy();
          if (await this.#leave(session, scope)) renewals += 1;
        } else if (isStalkerSilence(error)) {
          throw error;
        } else if (isSure) {
          const { status } = error;
          throw new StalkerProviderError('refused', 'provider refused a request', { status });
        } else {
          // Some give a session back with the profile.
          vouchedFor = session;
        }
      }
    }
  };

  /** Gives up a session that has ended, unless there is another one by then. */
  async #leave(session: StalkerSession, { signal }: OperationScope): Promise<boolean> {
    const shared = this.#shared;
    const { renewal } = this.#options;
    if (shared.latest === session) await waitForOtherSignIn(shared, signal);
    const isContended = renewal === 'inTurns' && clock.monotonicNow() - this.#renewedAt < SOON_MS;
    if (shared.latest === session && isContended) await waitForSession(shared, TURN_MS, signal);
    if (shared.latest !== session) return false;
    if (renewal === 'never') throw busy();
    this.#renewedAt = clock.monotonicNow();
    shared.latest = undefined;
    return true;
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

  async #isKnown(session: StalkerSession, scope: OperationScope): Promise<boolean> {
    try {
      await this.#fetchProfile(session, scope);
      return true;
    } catch (error) {
      if (mayBeLost(error)) return false;
      throw error;
    }
  }

  async #fetchProfile(
    { endpoint, token }: Pick<StalkerSession, 'endpoint' | 'token'>,
    scope: OperationScope,
  ): Promise<JsonObject> {
    const { deviceId, deviceId2, serialNumber } = this.#options.device;
    const parameters = {
      device_id: deviceId,
      device_id2: deviceId2,
      sn: serialNumber,
      stb_type: 'MAG254',
      // Some refuse boxes whose player is older, or has no version.
      ver: 'Player Engine version: 0x58c',
    };
    const request = { endpoint, action: 'get_profile', parameters, budget: 'auth', token } as const;
    return readProfile(await this.#options.requests.send(request, scope));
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
        const { code, status } = error as Partial<StalkerProviderError>;
        // Without a status it is the portal itself that has looked at the device, and refuses it at any endpoint.
        const isFinal = code === 'cancelled' || code === 'timeout' || (code === 'auth' && !status);
        if (isFinal) throw error;
        // A portal that refuses the device says more than the endpoints that do not exist.
        if (!isStalkerAuthError(failure)) failure = error;
      }
    }
    throw failure;
  }

  async #signIn(endpoint: string, scope: OperationScope, mayTryAgain = true): Promise<StalkerSession> {
    const handshake = { endpoint, action: 'handshake', budget: 'auth' } as const;
    const token = readToken(await this.#options.requests.send(handshake, scope));
    try {
      return { endpoint, token, profile: await this.#fetchProfile({ endpoint, token }, scope) };
    } catch (error) {
      const isNobody = isStalkerAuthError(error) && !error.status && !error.cause;
      if (!isNobody && !isStalkerSilence(error)) throw error;
      // Another television may have come between the two steps, as after a power cut.
      if (mayTryAgain) {
        // At the same pace, the two would do it to each other again.
        await delay(Math.random() * LONGEST_STEP_ASIDE_MS);
        return this.#signIn(endpoint, scope, false);
      }
      throw isNobody ? error : new StalkerProviderError('auth', 'provider gave no profile');
    }
  }
}

import { createPublishedValue } from '../../core/publishedValue';
import { appLifecycle } from '../../native/appLifecycle';
import { clock } from '../../native/clock';
import type { Off } from '../../native/off';
import { blocked, type ProviderSyncResult } from '../../state/providerSync/ProviderSyncResult';
import type { ProviderSyncOperations } from '../../state/providerSync/providerSync';
import { googleDriveAuthorizationErrorCode } from '../cloud/GoogleDriveAccount';
import type { ProviderSyncRuntime } from '../cloud/ProviderSyncRuntime';
import { PAIRING_CODE_LENGTH, sanitizeProviderSyncPairingInput } from './pairingCode';

export interface ProviderSyncScreenState {
  /** The look at the cloud with which the screen opens is under way. Nobody has asked for it, so nobody waits for it. */
  isOpening: boolean;
  /** What people have asked for is under way, up to the look at the cloud that follows it. */
  isActing: boolean;
  /** The code that this device shows until another one has approved it. */
  pairingSession: { sessionId: string; code: string; expiresAt: number } | null;
  /** Of the session, as of the last look at the clock. */
  expiresInSeconds: number;
  /** What has been typed of the code that another device shows. */
  pairingInput: string;
  showPairingInput: boolean;
  advancedOpen: boolean;
  /** How the last step of a pairing ended; newer than what the last action tells. */
  pairingResult: ProviderSyncResult | null;
  isPairingCancelled: boolean;
  isAuthorizing: boolean;
  /** Nothing but the person's answer is missing, and nobody knows whether the page that asks for it is still open. */
  awaitsConsent: boolean;
  authorizationNotice: 'failed' | 'cancelled' | null;
}

/** Those that need to be told nothing. */
export type PlainOperation = Exclude<
  keyof ProviderSyncOperations,
  'approveProviderSyncPairing' | 'completeProviderSyncPairing' | 'cancelProviderSyncPairing'
>;

type SignIn = Pick<ProviderSyncRuntime, 'authorize' | 'getConnectionState'>;

const POLL_MS = 1_500;
const SESSION_ENDS_WITH = new Set(['pairingExpired', 'pairingFailed', 'differentBackup']);

const NO_RESULTS = { pairingResult: null, isPairingCancelled: false } as const;
const CLOSED_ENTRY = { pairingInput: '', showPairingInput: false } as const;

/** What the sync screen does by itself: signing in, and both sides of a pairing. It ends with the screen. */
export class ProviderSyncScreenController {
  readonly published = createPublishedValue<ProviderSyncScreenState>({
    isOpening: true,
    isActing: false,
    pairingSession: null,
    expiresInSeconds: 0,
    advancedOpen: false,
    isAuthorizing: false,
    awaitsConsent: false,
    authorizationNotice: null,
    ...CLOSED_ENTRY,
    ...NO_RESULTS,
  });
  readonly #runtime: SignIn;
  readonly #operations: ProviderSyncOperations;
  #stopSession: Off = () => {};
  #isPolling = false;
  #latestSignIn = 0;
  #hasEnded = false;

  constructor(runtime: SignIn, operations: ProviderSyncOperations) {
    this.#runtime = runtime;
    this.#operations = operations;
  }

  start(): void {
    this.#hasEnded = false;
    void this.#operations.checkProviderSyncCloud().finally(() => this.#change({ isOpening: false }));
  }

  /** A code that was shown stays good until it expires. */
  end(): void {
    this.#hasEnded = true;
    this.#stopSession();
  }

  /** What was said before is out of date. `onEnd` comes before the controls do. */
  async run(operation: PlainOperation, onEnd?: () => void): Promise<void> {
    this.#change({ ...NO_RESULTS, authorizationNotice: null });
    await this.#act<unknown>(() => this.#operations[operation](), onEnd);
  }

  /** A cloud that was only out of reach is no reason to sign in anew. A second sign-in takes the place of the first. */
  readonly authorize = async (isSignedOut = true): Promise<void> => {
    const { isAuthorizing, awaitsConsent } = this.#state;
    if (!this.#runtime.authorize || (isAuthorizing && !awaitsConsent)) return;
    this.#latestSignIn += 1;
    const signIn = this.#latestSignIn;
    const isReplaced = () => signIn !== this.#latestSignIn;
    this.#change({ isAuthorizing: true, awaitsConsent: false, authorizationNotice: null });
    let authorizationNotice: ProviderSyncScreenState['authorizationNotice'] = null;
    try {
      const needsPerson = isSignedOut || (await this.#runtime.getConnectionState()) === 'disconnected';
      this.#change({ awaitsConsent: needsPerson });
      if (needsPerson) await this.#runtime.authorize();
      if (isReplaced()) return;
      this.#change({ awaitsConsent: false });
      if (!this.#hasEnded) await this.#operations.checkProviderSyncCloud();
    } catch (error) {
      const isRefusal = googleDriveAuthorizationErrorCode(error) === 'E_GOOGLE_AUTH_CANCELLED';
      authorizationNotice = isRefusal ? 'cancelled' : 'failed';
    }
    if (isReplaced()) return;
    this.#change({ isAuthorizing: false, awaitsConsent: false, authorizationNotice });
  };

  /** Shows a code; the other device's approval brings the backup. True when there is one to show. */
  readonly startPairing = async (): Promise<boolean> => {
    this.#change({ isPairingCancelled: false });
    await this.#act(this.#operations.beginProviderSyncPairing, (result) => {
      if (this.#hasEnded) return;
      this.#change({ pairingResult: result });
      if (result.status !== 'pairingCode') return;
      this.#showCode(result);
      this.#followSession();
    });
    return this.#state.pairingSession !== null;
  };

  readonly cancelPairing = (): void => {
    this.#cancelSession();
    this.#change({ ...CLOSED_ENTRY, pairingResult: null, isPairingCancelled: true });
  };

  /** Lets the device in whose code has been typed. */
  readonly approvePairing = async (): Promise<void> => {
    const { pairingInput } = this.#state;
    if (pairingInput.length !== PAIRING_CODE_LENGTH) return;
    this.#change({ isPairingCancelled: false });
    await this.#act(
      () => this.#operations.approveProviderSyncPairing(pairingInput),
      (result) =>
        this.#change({ pairingResult: result, ...(result.status === 'pairingApproved' && CLOSED_ENTRY) }),
    );
  };

  readonly setPairingInput = (text: string): void =>
    this.#change({ pairingInput: sanitizeProviderSyncPairingInput(text) });

  readonly appendPairingDigit = (digit: string): void =>
    this.setPairingInput(this.#state.pairingInput + digit);

  readonly removePairingDigit = (): void => this.setPairingInput(this.#state.pairingInput.slice(0, -1));

  readonly togglePairingInput = (): void => this.#change({ showPairingInput: !this.#state.showPairingInput });

  readonly toggleAdvanced = (): void => this.#change({ advancedOpen: !this.#state.advancedOpen });

  async #act<T>(operation: () => Promise<T>, onEnd?: (result: T) => void): Promise<void> {
    this.#change({ isActing: true });
    try {
      onEnd?.(await operation());
    } finally {
      this.#change({ isActing: false });
    }
  }

  #showCode({ sessionId, code, expiresAt }: NonNullable<ProviderSyncScreenState['pairingSession']>): void {
    this.#change({ pairingSession: { sessionId, code, expiresAt } });
    this.#lookAtClock();
  }

  #followSession(): void {
    this.#stopSession();
    const stops = [
      clock.setRepeating(() => this.#tick(), POLL_MS),
      appLifecycle.subscribe((state) => {
        if (state !== 'active') this.cancelPairing();
      }),
    ];
    this.#stopSession = () => {
      for (const stop of stops) stop();
    };
  }

  #tick(): void {
    this.#lookAtClock();
    if (this.#state.expiresInSeconds > 0) {
      void this.#poll();
      return;
    }
    this.#cancelSession();
    this.#change({ pairingResult: blocked('pairingExpired') });
  }

  async #poll(): Promise<void> {
    const session = this.#state.pairingSession;
    if (!session || this.#isPolling) return;
    this.#isPolling = true;
    const result = await this.#operations.completeProviderSyncPairing(session.sessionId);
    this.#isPolling = false;
    // A pairing that was cancelled too late has brought the backup all the same.
    const isNews = session === this.#state.pairingSession || result.status === 'pairingSuccessful';
    if (this.#hasEnded || !isNews) return;
    // To wait is no news, unless the connection was lost and is back.
    if (result.status === 'pairingPending' && this.#state.pairingResult?.status !== 'blocked') return;
    this.#change({ pairingResult: result, isPairingCancelled: false });
    if (result.status === 'pairingCode') this.#showCode(result);
    const hasEnded =
      result.status === 'pairingSuccessful' ||
      (result.status === 'blocked' && SESSION_ENDS_WITH.has(result.reason));
    if (hasEnded) this.#forgetSession();
  }

  #cancelSession(): void {
    const session = this.#state.pairingSession;
    this.#forgetSession();
    // What stays of it in the cloud is good for nothing once it has expired.
    if (session) this.#operations.cancelProviderSyncPairing(session.sessionId).catch(() => {});
  }

  #forgetSession(): void {
    this.#stopSession();
    this.#change({ pairingSession: null });
  }

  #lookAtClock(): void {
    const { pairingSession } = this.#state;
    if (!pairingSession) return;
    const left = (pairingSession.expiresAt - clock.now()) / 1000;
    this.#change({ expiresInSeconds: Math.max(0, Math.ceil(left)) });
  }

  get #state(): ProviderSyncScreenState {
    return this.published.get();
  }

  #change(change: Partial<ProviderSyncScreenState>): void {
    this.published.set({ ...this.#state, ...change });
  }
}

import { LAN_EDITOR_LIMITS } from './lanEditorLimits';

export interface PendingPairing {
  pairingId: string;
  /** Shown on both screens, for people to compare. */
  code: string;
  /** On the session's clock, which is no wall clock. */
  expiresAt: number;
}

/** Says that a request was let in. It is worth nothing once the session has ended. */
export interface EditorLease {
  generation: number;
}

export interface LanEditorSessionOptions {
  serverId: string;
  /** Address and port, exactly as a browser must name them. */
  host: string;
  /** Milliseconds that never go back. */
  now(): number;
  randomBytes(count: number): Uint8Array;
}

const HOST = /^(?:[a-z0-9.-]+|\[[a-f0-9:]+\]):[0-9]{1,5}$/i;
const IDENTIFIER = /^[a-f0-9]{64}$/;
const CODE_LENGTH = 6;
const LONGEST_SERVER_ID = 128;

type Ended = { status: 'ended' };
const ENDED: Ended = { status: 'ended' };

/**
 * Lets one browser in, after the person at the television has compared the codes. It ends for good when they stop it,
 * when access has lapsed, or when it would have to serve another library.
 */
export class LanEditorSession {
  readonly serverId: string;
  readonly host: string;
  readonly origin: string;
  readonly #now: () => number;
  readonly #randomBytes: (count: number) => Uint8Array;
  #isEnded = false;
  #generation = 0;
  #pending: (PendingPairing & { clientNonce: string }) | null = null;
  /** Kept so that the browser can fetch its token. */
  #approved: { pairingId: string; clientNonce: string } | null = null;
  #access: { token: string; createdAt: number; lastUsedAt: number } | null = null;
  #owner: object | null = null;

  constructor({ serverId, host, now, randomBytes }: LanEditorSessionOptions) {
    if (!serverId || serverId.length > LONGEST_SERVER_ID || !HOST.test(host)) {
      throw new Error('Invalid LAN editor identity');
    }
    this.serverId = serverId;
    this.host = host;
    this.origin = `http://${host}`;
    this.#now = now;
    this.#randomBytes = randomBytes;
  }

  get ended(): boolean {
    this.#sweep();
    return this.#isEnded;
  }

  get pendingPairing(): PendingPairing | null {
    this.#sweep();
    if (!this.#pending) return null;
    const { pairingId, code, expiresAt } = this.#pending;
    return { pairingId, code, expiresAt };
  }

  beginPairing(
    clientNonce: string,
  ): ({ status: 'pending' } & PendingPairing) | { status: 'busy' | 'invalid' } | Ended {
    this.#sweep();
    if (this.#isEnded) return ENDED;
    if (!IDENTIFIER.test(clientNonce)) return { status: 'invalid' };
    if (this.#pending || this.#access) return { status: 'busy' };
    const pairingId = this.#newIdentifier();
    const code = pairingId.slice(0, CODE_LENGTH).toUpperCase();
    const expiresAt = this.#now() + LAN_EDITOR_LIMITS.pairingMs;
    this.#pending = { pairingId, code, expiresAt, clientNonce };
    return { status: 'pending', pairingId, code, expiresAt };
  }

  approve(pairingId: string): { status: 'approved' | 'denied' } | Ended {
    this.#sweep();
    if (!this.#pending) return ENDED;
    if (pairingId !== this.#pending.pairingId) return { status: 'denied' };
    const token = this.#newIdentifier();
    const createdAt = this.#now();
    this.#approved = { pairingId, clientNonce: this.#pending.clientNonce };
    this.#access = { token, createdAt, lastUsedAt: createdAt };
    this.#pending = null;
    return { status: 'approved' };
  }

  reject(pairingId: string): { status: 'rejected' | 'denied' } | Ended {
    this.#sweep();
    if (!this.#pending) return ENDED;
    if (pairingId !== this.#pending.pairingId) return { status: 'denied' };
    this.#pending = null;
    return { status: 'rejected' };
  }

  /** Gives the token again whenever it is asked for, so that a page can load anew. */
  pollPairing(
    pairingId: string,
    clientNonce: string,
  ): { status: 'pending' | 'denied' } | { status: 'approved'; token: string } | Ended {
    this.#sweep();
    const pairing = this.#pending ?? this.#approved;
    if (!pairing) return ENDED;
    if (pairingId !== pairing.pairingId || clientNonce !== pairing.clientNonce) return { status: 'denied' };
    if (this.#pending) return { status: 'pending' };
    return this.#access ? { status: 'approved', token: this.#access.token } : ENDED;
  }

  /** Without `touch` the request does not count as use. */
  authorize(
    token: string,
    touch = true,
  ): { status: 'authorized'; lease: EditorLease } | { status: 'denied' } | Ended {
    this.#sweep();
    if (this.#isEnded) return ENDED;
    if (!this.#access || token !== this.#access.token) return { status: 'denied' };
    if (touch) this.#access.lastUsedAt = this.#now();
    return { status: 'authorized', lease: { generation: this.#generation } };
  }

  isCurrent({ generation }: EditorLease): boolean {
    this.#sweep();
    return this.#access !== null && generation === this.#generation;
  }

  /** The library that the session serves; it never serves another one. */
  observeOwner(owner: object): void {
    if (this.#owner && this.#owner !== owner) this.stop();
    this.#owner = owner;
  }

  stop(): void {
    this.#isEnded = true;
    this.#generation += 1;
    this.#pending = null;
    this.#approved = null;
    this.#access = null;
  }

  #sweep(): void {
    const now = this.#now();
    if (this.#pending && now >= this.#pending.expiresAt) this.#pending = null;
    if (!this.#access) return;
    const { createdAt, lastUsedAt } = this.#access;
    const { idleMs, absoluteMs } = LAN_EDITOR_LIMITS;
    if (now >= lastUsedAt + idleMs || now >= createdAt + absoluteMs) this.stop();
  }

  #newIdentifier(): string {
    const bytes = this.#randomBytes(32);
    if (!(bytes instanceof Uint8Array) || bytes.length !== 32) throw new Error('Invalid secure randomness');
    return Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('');
  }
}

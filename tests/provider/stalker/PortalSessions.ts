import { randomBytes } from 'node:crypto';
import type { Firewall } from '../Firewall';
import { SERVER_TIME_ZONE } from '../streamAddress';
import type { PortalKind } from './portalKinds';

/** Who asks, as far as a request tells. */
export interface Asker {
  macAddress: string;
  token: string;
}

/** Bare text, which can be empty, an object to be sent as JSON, or "not found". */
export type PortalReply = string | object | 404;

/** What the operator has decided about a household. */
export interface PortalAccount {
  macAddress: string;
  hasExpired: boolean;
  /** No other device may come with the MAC address. */
  isDeviceLocked: boolean;
  firewall: Firewall;
  /** Somebody has signed in. */
  onSignIn(): void;
}

/** One device has one session. Where another television signs in with its MAC address, that has it. */
export interface PortalSessions {
  handshake(asker: Asker, query: URLSearchParams): PortalReply;
  profile(asker: Asker, query: URLSearchParams): PortalReply;
  /** What a device hears that may not ask for lists. */
  refuse(asker: Asker): string | undefined;
  /** Another television of the household has signed in. */
  takeOver(): void;
  /** The operator lets another device come with the MAC address. */
  forgetDevice(): void;
}

const BOXES = ['MAG250', 'MAG254', 'MAG322'];
const OLDEST_PLAYER = 0x566;

const createToken = (bytes = 16) => randomBytes(bytes).toString('hex').toUpperCase();
const deviceIdsOf = (query: URLSearchParams) =>
  ['device_id', 'device_id2'].map((name) => query.get(name) ?? '').join();

const profileOf = (macAddress: string) => ({
  id: '77',
  name: '12',
  login: '',
  mac: macAddress,
  status: 0,
  blocked: '0',
  default_timezone: SERVER_TIME_ZONE.name,
  watchdog_timeout: 97,
  storages: [],
});
/** Panels send everything else with it. */
const nobody = (macAddress: string) => ({
  js: { ...profileOf(macAddress), id: null, name: null, status: 1 },
});

/** It gives everybody a token, which counts from the first profile on, and says nothing to lost sessions. */
class OldPanelSessions implements PortalSessions {
  #token = '';
  #next = '';
  #lockedDevice = '';

  constructor(readonly account: PortalAccount) {}

  #knows({ macAddress }: Asker): boolean {
    if (macAddress === this.account.macAddress && !this.account.hasExpired) return true;
    this.account.firewall.countAttack();
    return false;
  }

  handshake(asker: Asker): PortalReply {
    const token = createToken();
    if (this.#knows(asker)) this.#next = token;
    return { js: { token } };
  }

  profile(asker: Asker, query: URLSearchParams): PortalReply {
    if (!asker.token) return '';
    if (!this.#knows(asker)) return nobody(asker.macAddress);
    if (this.#next) {
      this.#token = this.#next;
      this.#next = '';
      this.account.onSignIn();
    }
    if (asker.token !== this.#token) return '';
    const device = `${query.get('sn')},${deviceIdsOf(query)}`;
    this.#lockedDevice ||= device;
    const isOther = this.account.isDeviceLocked && device !== this.#lockedDevice;
    const isUnknownBox = query.has('sn') && !BOXES.includes(query.get('stb_type') ?? '');
    return isOther || isUnknownBox ? nobody(asker.macAddress) : { js: profileOf(asker.macAddress) };
  }

  refuse(asker: Asker): string | undefined {
    return this.#knows(asker) && asker.token && asker.token === this.#token ? undefined : '';
  }

  takeOver(): void {
    this.#token = createToken();
    this.account.onSignIn();
  }

  forgetDevice(): void {
    this.#lockedDevice = '';
  }
}

/** It locks a home out whose television shows another serial number than the first. */
class NewPanelSessions implements PortalSessions {
  #token = '';
  #serialNumber = '';
  #lockedDevice = '';

  constructor(readonly account: PortalAccount) {}

  handshake({ macAddress }: Asker): PortalReply {
    if (macAddress !== this.account.macAddress) return { js: { token: null } };
    this.#token = createToken(45);
    this.account.onSignIn();
    return { js: { token: this.#token } };
  }

  profile({ macAddress, token }: Asker, query: URLSearchParams): PortalReply {
    if (!token || token !== this.#token) return nobody(macAddress);
    const serialNumber = query.get('sn') ?? '';
    this.#serialNumber ||= serialNumber;
    if (!serialNumber || serialNumber !== this.#serialNumber) {
      this.account.firewall.lockOut();
      return 404;
    }
    this.#lockedDevice ||= deviceIdsOf(query);
    const isOther = this.account.isDeviceLocked && deviceIdsOf(query) !== this.#lockedDevice;
    if (isOther || !BOXES.includes(query.get('stb_type') ?? '')) return nobody(macAddress);
    return { js: profileOf(this.account.macAddress) };
  }

  refuse({ token }: Asker): string | undefined {
    return token && token === this.#token ? undefined : '';
  }

  takeOver(): void {
    this.#token = createToken(45);
    this.account.onSignIn();
  }

  forgetDevice(): void {
    this.#lockedDevice = '';
    this.#serialNumber = '';
  }
}

/** It takes everybody in, tells the reason of a refusal, and lets a lost session come back with its profile. */
class OriginalSessions implements PortalSessions {
  readonly #devices = new Map<string, { token: string; ids: string; secondId: string }>();

  constructor(readonly account: PortalAccount) {}

  #hasExpired = ({ macAddress }: Asker) => this.account.hasExpired && macAddress === this.account.macAddress;

  handshake({ macAddress }: Asker, query: URLSearchParams): PortalReply {
    const known = this.#devices.get(macAddress)?.token;
    return { js: { token: known && known === query.get('token') ? known : createToken() } };
  }

  profile(asker: Asker, query: URLSearchParams): PortalReply {
    const { macAddress, token } = asker;
    const refuse = (msg: string, block_msg = '') => ({ js: { status: 1, msg, block_msg } });
    if (!macAddress) return refuse('no mac');
    if (!token) return 'Authorization failed.';
    if (this.#hasExpired(asker)) return refuse('blocked', 'Your subscription has ended.<br>Please call us.');
    const player = Number(/Player Engine version: (0x[\da-f]+)/i.exec(query.get('ver') ?? '')?.[1]);
    if (!(player >= OLDEST_PLAYER))
      return refuse('old firmware', 'Firmware of your device is too old.<br>Please update it.');

    const ids = deviceIdsOf(query);
    const secondId = query.get('device_id2') ?? '';
    const isTaken = [...this.#devices].some(
      ([other, { secondId: taken }]) => other !== macAddress && taken && taken === secondId,
    );
    const device = this.#devices.get(macAddress) ?? { token: '', ids, secondId };
    if (isTaken || device.ids !== ids) return refuse('device conflict');
    this.#devices.set(macAddress, device);
    if (device.token !== token) this.account.onSignIn();
    device.token = token;
    return { js: profileOf(macAddress) };
  }

  refuse(asker: Asker): string | undefined {
    if (!asker.macAddress) return 'Unauthorized request.';
    if (this.#hasExpired(asker)) return 'Access denied.';
    const known = this.#devices.get(asker.macAddress)?.token;
    return known && known === asker.token ? undefined : 'Authorization failed.';
  }

  takeOver(): void {
    const device = this.#devices.get(this.account.macAddress);
    if (device) device.token = createToken();
    this.account.onSignIn();
  }

  forgetDevice(): void {
    this.#devices.clear();
  }
}

export const PORTAL_SESSIONS: Record<PortalKind, new (account: PortalAccount) => PortalSessions> = {
  'old panel': OldPanelSessions,
  'new panel': NewPanelSessions,
  'original portal': OriginalSessions,
};

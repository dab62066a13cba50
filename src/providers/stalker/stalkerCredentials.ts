import { md5 } from '@noble/hashes/legacy.js';
import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';
import { normalizeMacAddress } from '../../core/providerAddresses/stalkerAddresses';
import { isJsonObject } from '../jsonObject';

/** The identity by which a portal knows this device. */
export interface StalkerCredentials {
  macAddress: string;
  deviceId: string;
  deviceId2: string;
  serialNumber: string;
  /** The portal and MAC address for which it was made. Identities of earlier versions have none. */
  sourceSignature?: string;
}

const filledText = (value: unknown) => (typeof value === 'string' && value.trim()) || undefined;

/** The MAC address in its one form; `null` when there is none. */
export function macAddressOrNull(value: unknown): string | null {
  try {
    return normalizeMacAddress(value);
  } catch {
    return null;
  }
}

export function normalizeStalkerCredentials(value: unknown): StalkerCredentials | null {
  if (!isJsonObject(value)) return null;
  const macAddress = macAddressOrNull(value.macAddress);
  const deviceId = filledText(value.deviceId);
  const deviceId2 = filledText(value.deviceId2);
  const serialNumber = filledText(value.serialNumber);
  if (!macAddress || !deviceId || !deviceId2 || !serialNumber) return null;
  const sourceSignature = filledText(value.sourceSignature) ?? filledText(value.credentialSourceSignature);
  return { macAddress, deviceId, deviceId2, serialNumber, ...(sourceSignature && { sourceSignature }) };
}

const upperHex = (digest: Uint8Array) => bytesToHex(digest).toUpperCase();

/** The identity that goes with a MAC address, in the way in which other players make it. Fails with "invalid-mac". */
export function deriveStalkerCredentials(typed: string): StalkerCredentials {
  const macAddress = normalizeMacAddress(typed);
  const bytes = utf8ToBytes(macAddress);
  const deviceId = upperHex(sha256(bytes));
  return { macAddress, deviceId, deviceId2: deviceId, serialNumber: upperHex(md5(bytes)).slice(0, 13) };
}

/** What portals have seen with a MAC address that had another identity before; by the derived id of the device. */
const shownBefore = new Map<string, StalkerCredentials>();

/** Earlier versions made identities up. False when there is nothing to remember. */
export function rememberShownIdentity({ sourceSignature: _, ...shown }: StalkerCredentials): boolean {
  const derived = deriveStalkerCredentials(shown.macAddress);
  const isKnown = shownBefore.has(derived.deviceId) || derived.serialNumber === shown.serialNumber;
  if (!isKnown) shownBefore.set(derived.deviceId, shown);
  return !isKnown;
}

export const listShownIdentities = () => [...shownBefore.values()];
export const forgetShownIdentities = () => shownBefore.clear();

/**
 * The identity for a MAC address; fails with "invalid-mac". Portals bind the address to the first device that comes with it, and
 * some shut out the whole home that comes with another: all televisions of a family are this one, also when they are set up
 * again.
 */
export function createStalkerCredentials(typed: string): StalkerCredentials {
  const derived = deriveStalkerCredentials(typed);
  return shownBefore.get(derived.deviceId) ?? derived;
}

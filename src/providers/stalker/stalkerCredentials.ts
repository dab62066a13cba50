import { normalizeMacAddress } from '../../core/providerAddresses/stalkerAddresses';
import { cryptoService } from '../../native/crypto';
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

function randomHex(byteCount: number): string {
  const bytes = cryptoService.randomBytes(byteCount);
  return Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('');
}

/** A new identity with the given MAC address. Fails with "invalid-mac". */
export function createStalkerCredentials(macAddress: string): StalkerCredentials {
  return {
    macAddress: normalizeMacAddress(macAddress),
    deviceId: randomHex(16),
    deviceId2: randomHex(16),
    serialNumber: randomHex(8),
  };
}

import {
  normalizeMacAddress,
  normalizeStalkerEndpointUrl,
  normalizeStalkerPortalUrl,
} from '../../core/providerAddresses/stalkerAddresses';
import type { ProviderProfile } from '../../core/providerProfile';
import { createStalkerCredentials, normalizeStalkerCredentials } from './stalkerCredentials';

export type StalkerSource = Pick<
  ProviderProfile,
  'url' | 'portalEndpoint' | 'macAddress' | 'deviceId' | 'deviceId2' | 'serialNumber'
>;

/**
 * Portal and device of what people have typed; fails with the fault's name. A profile keeps the device that its MAC address
 * came with, also at another address: a portal that has moved knows it, and some shut out the home of another one.
 */
export function readStalkerSource(
  typed: { url: string; macAddress: string },
  before?: ProviderProfile,
): StalkerSource {
  const address = typed.url.trim();
  const url = normalizeStalkerPortalUrl(address);
  const portalEndpoint = /\.php(?=[?#]|$)/i.test(address) ? normalizeStalkerEndpointUrl(address) : undefined;
  const mac = normalizeMacAddress(typed.macAddress);
  const existing = normalizeStalkerCredentials(before);
  const identity = existing?.macAddress === mac ? existing : createStalkerCredentials(mac);
  const { macAddress, deviceId, deviceId2, serialNumber } = identity;
  return { url, macAddress, deviceId, deviceId2, serialNumber, ...(portalEndpoint && { portalEndpoint }) };
}

/** What to tell people of a failure of the above. */
export const stalkerSourceFault = (error: unknown) =>
  error instanceof Error && error.message.startsWith('invalid-portal')
    ? 'stalker.invalidPortalUrl'
    : 'stalker.invalidMac';

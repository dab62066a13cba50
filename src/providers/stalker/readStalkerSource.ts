import {
  normalizeMacAddress,
  normalizeStalkerEndpointUrl,
  normalizeStalkerPortalUrl,
} from '../../core/providerAddresses/stalkerAddresses';
import type { ProviderProfile } from '../../core/providerProfile';
import { createStalkerCredentials, normalizeStalkerCredentials } from './stalkerCredentials';
import { isSameStalkerSource } from './stalkerSource';

export type StalkerSource = Pick<
  ProviderProfile,
  'url' | 'portalEndpoint' | 'macAddress' | 'deviceId' | 'deviceId2' | 'serialNumber'
>;

/**
 * Portal and device of what people have typed; fails with the fault's name. A portal knows the device by its identity,
 * so a profile keeps its own as long as it speaks to the same portal.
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
  const isSameDevice =
    before && existing?.macAddress === mac && isSameStalkerSource(before, { ...before, url, portalEndpoint });
  const identity = existing && isSameDevice ? existing : createStalkerCredentials(mac);
  const { macAddress, deviceId, deviceId2, serialNumber } = identity;
  return { url, macAddress, deviceId, deviceId2, serialNumber, ...(portalEndpoint && { portalEndpoint }) };
}

/** What to tell people of a failure of the above. */
export const stalkerSourceFault = (error: unknown) =>
  error instanceof Error && error.message.startsWith('invalid-portal')
    ? 'stalker.invalidPortalUrl'
    : 'stalker.invalidMac';

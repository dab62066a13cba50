import type { ProviderProfile } from '../../core/providerProfile';
import { hasStalkerIdentity } from '../profileCredentials';
import { createStalkerClient, type StalkerClient, type StalkerClientOptions } from './createStalkerClient';
import { StalkerProviderError } from './StalkerProviderError';

export type StalkerClientFactory = (profile: ProviderProfile, signal?: AbortSignal) => StalkerClient;

/** The device identity never leaves its device: a profile that came from elsewhere has none. */
export function requireStalkerIdentity(profile: ProviderProfile): void {
  if (!hasStalkerIdentity(profile))
    throw new StalkerProviderError('credentials', 'stalker credentials required');
}

export const getStalkerPortalAddress = ({ portalEndpoint, url }: ProviderProfile) =>
  portalEndpoint || url || '';

export function createProfileClient(
  profile: ProviderProfile,
  options: Pick<StalkerClientOptions, 'maxRequests' | 'overallTimeoutMs' | 'renewal'> = {},
): StalkerClient {
  const { macAddress = '', deviceId = '', deviceId2 = '', serialNumber = '' } = profile;
  const portalUrl = getStalkerPortalAddress(profile);
  return createStalkerClient({ ...options, portalUrl, macAddress, deviceId, deviceId2, serialNumber });
}

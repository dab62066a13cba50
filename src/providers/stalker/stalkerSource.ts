import {
  normalizeStalkerEndpointUrl,
  normalizeStalkerPortalUrl,
  normalizeStalkerSourceIdentity,
} from '../../core/providerAddresses/stalkerAddresses';
import type { ProviderProfile } from '../../core/providerProfile';
import { macAddressOrNull, type StalkerCredentials } from './stalkerCredentials';

type MaybeProfile = ProviderProfile | null | undefined;

function sourceOf({ type, url = '', portalEndpoint }: ProviderProfile) {
  if (type !== 'stalker') throw new Error('not-stalker');
  const portal = normalizeStalkerPortalUrl(url);
  const typedEndpoint = portalEndpoint?.trim();
  const namesEndpoint = typedEndpoint || URL.parse(url.trim())?.pathname.toLowerCase().endsWith('.php');
  return { portal, endpoint: namesEndpoint ? normalizeStalkerEndpointUrl(typedEndpoint || url) : portal };
}

/** Ties a device identity to the portal for which it was made. Fails when an address or the MAC is invalid. */
export function getStalkerCredentialSourceSignature(profile: ProviderProfile, macAddress: string): string {
  const { portal, endpoint } = sourceOf(profile);
  return normalizeStalkerSourceIdentity(portal, macAddress, endpoint === portal ? undefined : endpoint);
}

export function isSameStalkerSource(a: ProviderProfile, b: ProviderProfile): boolean {
  try {
    const [one, other] = [sourceOf(a), sourceOf(b)];
    return one.portal === other.portal && one.endpoint === other.endpoint;
  } catch {
    return false;
  }
}

/** Whether the identity on this device is of no more use once the incoming profile replaces the local one. */
export function shouldInvalidateStalkerCredentialsForSync(
  local: MaybeProfile,
  incoming: MaybeProfile,
): boolean {
  if (local?.type !== 'stalker') return false;
  if (incoming?.type !== 'stalker' || !isSameStalkerSource(local, incoming)) return true;
  if (incoming.macAddress === undefined) return false;
  const macAddress = macAddressOrNull(incoming.macAddress);
  return macAddress === null || macAddress !== macAddressOrNull(local.macAddress);
}

/** Gives an incoming profile the identity of this device when it speaks to the same portal. */
export function mergeStalkerProfileCredentials(
  incoming: ProviderProfile,
  local: MaybeProfile,
  identity: StalkerCredentials | null,
): ProviderProfile {
  if (!identity || !local || !isSameStalkerSource(incoming, local)) return incoming;
  let signature: string;
  try {
    signature = getStalkerCredentialSourceSignature(incoming, identity.macAddress);
  } catch {
    return incoming;
  }
  const known = [identity.sourceSignature, incoming.credentialSourceSignature].filter(Boolean);
  if (known.some((other) => other !== signature)) return incoming;
  return {
    ...incoming,
    ...identity,
    credentialSourceSignature: signature,
    credentialsRequired: false,
  };
}

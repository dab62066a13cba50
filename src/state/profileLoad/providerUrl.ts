import type { ProviderProfile, ProviderType } from '../../core/providerProfile';
import { InvalidProviderAddressError } from '../../providers/InvalidProviderAddressError';

const NAMES: Record<ProviderType, string> = {
  m3u: 'M3U URL',
  linkvane: 'Share URL',
  xtream: 'Xtream server URL',
  stalker: 'Stalker portal URL',
};

export function isValidProviderUrl(url: string | undefined): boolean {
  return /^https?:\/\//i.test(url?.trim() ?? '');
}

export function providerUrlOf({ type, url, serverUrl }: ProviderProfile): string {
  // With `||`, an empty `url` of an xtream profile also gives way to `serverUrl`.
  return (type === 'xtream' ? url || serverUrl : url) ?? '';
}

export function invalidProviderUrlError({ type }: ProviderProfile): Error {
  return new InvalidProviderAddressError(`Invalid URL. ${NAMES[type]} must start with http:// or https://`);
}

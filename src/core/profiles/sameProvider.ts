import { withoutTrailing } from '../providerAddresses/withoutTrailing';
import type { ProviderProfile } from '../providerProfile';
import { getProviderProfileSourceSignature } from './providerSourceSignature';

/** As a browser compares it: "HTTP://TV.example:80/" is "http://tv.example". */
function comparedAddress(address: string, change?: (url: URL) => void): string {
  if (!/^https?:/i.test(address.trim()) || !URL.canParse(address)) return address;
  const url = new URL(address);
  change?.(url);
  return withoutTrailing(url.href, '/');
}

/**
 * Whatever decides what a provider lets in, as one text. A portal knows each device by an address of its own, which no
 * backup has.
 */
export const signatureOfLogin = (profile: ProviderProfile): string =>
  getProviderProfileSourceSignature({
    ...profile,
    epgUrl: undefined,
    additionalEpgUrls: undefined,
    macAddress: undefined,
  });

/** The same text for the same login, however people have typed it. */
export function loginOf(profile: ProviderProfile): string {
  const address = profile.url || profile.serverUrl;
  return signatureOfLogin({ ...profile, url: address && comparedAddress(address) });
}

/**
 * The same text for all passwords of an account: server and user name tell whose it is. In a playlist's address both
 * stand among its parameters.
 */
function accountOf(profile: ProviderProfile): string {
  const address = profile.url || profile.serverUrl;
  const url =
    address &&
    comparedAddress(address, ({ searchParams }) => {
      if (searchParams.get('username')) searchParams.delete('password');
    });
  return loginOf({ ...profile, url, password: undefined });
}

const isEncrypted = ({ url, serverUrl }: ProviderProfile) => /^https:/i.test((url || serverUrl || '').trim());

/** As if it were asked without encryption, and at the usual port. */
function asPlainHttp(profile: ProviderProfile): ProviderProfile {
  const address = profile.url || profile.serverUrl;
  const toPlain = (url: URL) => {
    url.protocol = 'http:';
    url.port = '';
  };
  const { portalEndpoint } = profile;
  return {
    ...profile,
    url: address && comparedAddress(address, toPlain),
    portalEndpoint: portalEndpoint && comparedAddress(portalEndpoint, toPlain),
  };
}

/** Servers answer "http" and "https" at ports of their own: with the kind of connection, the port is another one, too. */
export const differsInConnection = (
  one: ProviderProfile,
  other: ProviderProfile,
  textOf = loginOf,
): boolean =>
  isEncrypted(one) !== isEncrypted(other) && textOf(asPlainHttp(one)) === textOf(asPlainHttp(other));

export const isSameAccount = (one: ProviderProfile, other: ProviderProfile): boolean =>
  accountOf(one) === accountOf(other) || differsInConnection(one, other, accountOf);

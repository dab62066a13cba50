import type { ProviderProfile } from '../providerProfile';

/** The server that a profile's address names, without "www.". */
export function getProfileHost({ url }: ProviderProfile): string | undefined {
  const address = url?.trim();
  if (!address) return undefined;
  try {
    const { hostname } = new URL(address.includes('://') ? address : `https://${address}`);
    return hostname.replace(/^www\./, '') || undefined;
  } catch {
    return undefined;
  }
}

const baseName = ({ name }: ProviderProfile) => name?.trim() || 'IPTV';
const userName = ({ type, username }: ProviderProfile) =>
  (type === 'xtream' && username?.trim()) || undefined;

/** Tells profiles of one name apart by their host, else by their user name, else by number. */
export function getProfileDisplayName(
  profile: ProviderProfile,
  profiles: readonly ProviderProfile[] = [profile],
): string {
  const name = baseName(profile);
  const namesakes = profiles.filter(
    (other) => baseName(other).toLocaleLowerCase() === name.toLocaleLowerCase(),
  );
  if (namesakes.length <= 1) return name;
  for (const markOf of [getProfileHost, userName]) {
    const mark = markOf(profile);
    if (mark && namesakes.filter((other) => markOf(other) === mark).length === 1) return `${name} · ${mark}`;
  }
  return `${name} ${Math.max(1, namesakes.findIndex(({ id }) => id === profile.id) + 1)}`;
}

import type { ProviderProfile } from '../../core/providerProfile';
import { buildXtreamAuthUrl, cleanServerUrl } from '../../providers/xtream/xtreamSignIn';

/** The player API of an Xtream profile; "&action=" follows. */
export function buildXtreamApiBase(profile: ProviderProfile): string | null {
  const server = cleanServerUrl(profile.url || profile.serverUrl || '');
  if (profile.type !== 'xtream' || !server) return null;
  return buildXtreamAuthUrl(server, profile.username, profile.password);
}

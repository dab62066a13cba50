import type { ProviderProfile } from '../core/providerProfile';
import { hasLoadErrorCode } from './ProviderLoadError';
import { createStalkerClient } from './stalker/createStalkerClient';
import { isStalkerAuthError } from './stalker/StalkerProviderError';
import { validateXtreamCredentials } from './xtream/xtreamSignIn';

async function signIn(profile: ProviderProfile): Promise<void> {
  const { type, url, serverUrl, username = '', password = '' } = profile;
  if (type === 'xtream') {
    await validateXtreamCredentials({ serverUrl: url || serverUrl || '', username, password });
  } else if (type === 'stalker') {
    const { macAddress = '', deviceId = '', deviceId2 = '', serialNumber = '', portalEndpoint } = profile;
    const device = { macAddress, deviceId, deviceId2, serialNumber };
    await createStalkerClient({ portalUrl: portalEndpoint ?? url ?? '', ...device }).authenticate();
  }
}

/** Signs in where the kind has accounts, and says what went wrong. Lists and share links show it when they load. */
export async function checkAccount(
  profile: ProviderProfile,
): Promise<'authFailed' | 'connectionFailed' | null> {
  try {
    await signIn(profile);
    return null;
  } catch (error) {
    const isRefused = isStalkerAuthError(error) || hasLoadErrorCode(error, 'authFailed');
    return isRefused ? 'authFailed' : 'connectionFailed';
  }
}

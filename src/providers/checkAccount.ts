import type { ProviderProfile } from '../core/providerProfile';
import { delay } from '../core/timing/delay';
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
    await createStalkerClient({ portalUrl: portalEndpoint ?? url ?? '', ...device }).connect();
  }
}

/** A portal has told why it refuses the device. */
export interface PortalRefusal {
  reason: string;
}

export type AccountRefusal = 'authFailed' | 'accountRefused' | PortalRefusal;

/** Signs in where the kind has accounts, and says what went wrong. Lists and share links show it when they load. */
export async function checkAccount(
  profile: ProviderProfile,
): Promise<AccountRefusal | 'connectionFailed' | null> {
  try {
    await signIn(profile);
    return null;
  } catch (error) {
    if (isStalkerAuthError(error) && typeof error.cause === 'string') return { reason: error.cause };
    if (hasLoadErrorCode(error, 'accountRefused')) return 'accountRefused';
    const isRefused = isStalkerAuthError(error) || hasLoadErrorCode(error, 'authFailed');
    return isRefused ? 'authFailed' : 'connectionFailed';
  }
}

/** Enough for a slow server; who has pressed a button waits no longer. */
const LONGEST_WAIT_MS = 10_000;

/** For those who may go on unless the login is refused: a provider that is away, or too slow, has not refused it. */
export async function findRefusal(profile: ProviderProfile): Promise<AccountRefusal | null> {
  const answer = await Promise.race([checkAccount(profile), delay(LONGEST_WAIT_MS)]);
  return !answer || answer === 'connectionFailed' ? null : answer;
}

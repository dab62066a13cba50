import { type FetchWithProxyOptions, fetchWithProxy } from '../../core/http/fetchWithProxy';
import { translationService } from '../../core/i18n/translationService';
import { withoutTrailing } from '../../core/providerAddresses/withoutTrailing';
import type { ProviderInfo } from '../../core/providerProfile';
import { isJsonObject } from '../jsonObject';
import { ProviderLoadError } from '../ProviderLoadError';
import { readShortJson } from '../readShortJson';
import { getServerTimeZone } from './getServerTimeZone';
import {
  getAllowedOutputFormats,
  getXtreamUserInfo,
  hasXtreamAccountEnded,
  isXtreamAuthDenied,
} from './userInfo';

export interface XtreamAuthResult {
  /** The extension that live stream addresses end with. */
  liveExtension: string;
  /** In which it reads the start of a recording: a name, or the minutes that it is ahead of UTC. */
  timeZone: string | number | undefined;
  providerInfo: Pick<ProviderInfo, 'maxConnections' | 'activeConnections' | 'expiryDate'>;
}

export interface XtreamLogin {
  serverUrl: string;
  username?: string;
  password?: string;
}

export const cleanServerUrl = (url: string) => withoutTrailing(url.trim(), '/');

/** The player-API address that signs in; actions are added to it with "&action=". */
export function buildXtreamAuthUrl(serverUrl: string, username = '', password = ''): string {
  const login = `username=${encodeURIComponent(username)}&password=${encodeURIComponent(password)}`;
  return `${cleanServerUrl(serverUrl)}/player_api.php?${login}`;
}

/** A rejected account fails with the code "authFailed", or "accountRefused" where its login may be right. */
export async function fetchXtreamAuth(
  url: string,
  options?: FetchWithProxyOptions,
): Promise<XtreamAuthResult> {
  const reply = await fetchWithProxy(url, options);
  if (reply.status === 401 || reply.status === 403) throw new ProviderLoadError('authFailed');
  // Many servers answer so whoever they do not let in: a wrong password, and an account that has expired.
  if (reply.status === 404) throw new ProviderLoadError('accountRefused');
  if (!reply.ok) throw new Error(translationService.t('serverError', { status: reply.status }));
  const answer = await readShortJson(reply);
  // It is in trouble, and has not looked at the login.
  if (isJsonObject(answer) && answer.error) throw new Error('The server cannot answer');
  const user = getXtreamUserInfo(answer);
  if (!user || isXtreamAuthDenied(user)) throw new ProviderLoadError('authFailed');
  if (hasXtreamAccountEnded(user)) throw new ProviderLoadError('accountRefused');
  const formats = getAllowedOutputFormats(user);
  return {
    liveExtension: ['ts', 'm3u8'].find((format) => formats.includes(format)) ?? formats[0] ?? 'ts',
    timeZone: getServerTimeZone(answer),
    providerInfo: {
      maxConnections: user.max_connections as string | undefined,
      activeConnections: user.active_cons as string | undefined,
      expiryDate: user.exp_date as string | undefined,
    },
  };
}

export function validateXtreamCredentials({
  serverUrl,
  username,
  password,
}: XtreamLogin): Promise<XtreamAuthResult> {
  return fetchXtreamAuth(buildXtreamAuthUrl(serverUrl, username, password), {
    headers: { 'Content-Type': 'application/json', 'Cache-Control': 'no-cache', Pragma: 'no-cache' },
  });
}

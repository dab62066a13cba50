/*
 * Asks the player API about the account behind a link and turns the answer into provider facts and
 * a verdict on expiry. The verdict comes first, because validity falls back on it when the server
 * states none, and both use the same reading of the clock. A failed fetch, a bad status and an
 * unreadable answer end in the same ProviderLoadError.
 */
import { fetchWithProxy } from '../../core/http/fetchWithProxy';
import { translationService } from '../../core/i18n/translationService';
import { logger } from '../../core/logging/logger';
import type { ProviderInfo } from '../../core/providerProfile';
import type { JsonObject } from '../jsonObject';
import { ProviderLoadError } from '../ProviderLoadError';
import { readShortJson } from '../readShortJson';
import { getXtreamUserInfo, isXtreamAuthDenied } from '../xtream/userInfo';

export interface LinkvaneProviderInfo {
  isExpired: boolean;
  providerInfo: Partial<ProviderInfo>;
}

const currentSecond = () => Math.floor(Date.now() / 1000);

function readSeconds(value: unknown): number | null {
  // Number would turn null and an empty text into 0, a real time; here they mean that nothing was
  // stated.
  if (value === undefined || value === null || value === '') return null;
  const seconds = Number(value);
  return Number.isFinite(seconds) ? seconds : null;
}

/** A link that is not valid yet has not expired, whatever else the server says. */
export function isLinkvaneExpiredUserInfo(user: JsonObject, nowSeconds = currentSecond()): boolean {
  const end = readSeconds(user.valid_until) ?? 0;
  if ((readSeconds(user.valid_from) ?? 0) > nowSeconds) return false;
  // The comparison is strict: an end of 1000000 is past from second 1000001 on. An end of 0, also
  // used for a missing or unreadable one, sets no limit.
  const isPastEnd = end > 0 && nowSeconds > end;
  // The word "expired" counts only together with a refused login.
  return isPastEnd || (isXtreamAuthDenied(user) && /expired/i.test(String(user.message || '')));
}

function isValidNow(user: JsonObject, isExpired: boolean, nowSeconds: number): boolean {
  // The server's own statement goes before the dates. Of numbers only 1 means yes, of texts only
  // "1" and "true" in either case.
  const stated = user.is_valid_now;
  if (typeof stated === 'boolean') return stated;
  if (typeof stated === 'number') return stated === 1;
  if (typeof stated === 'string') return stated === '1' || stated.toLowerCase() === 'true';
  return !isExpired && (readSeconds(user.valid_from) ?? 0) <= nowSeconds;
}

export async function loadLinkvaneProviderInfo(
  apiBase: string,
  request: { headers?: Record<string, string>; signal?: AbortSignal } = {},
  { logFailure = true } = {},
): Promise<LinkvaneProviderInfo> {
  let user: JsonObject;
  try {
    const reply = await fetchWithProxy(apiBase, request);
    if (!reply.ok) throw new Error(translationService.t('serverError', { status: reply.status }));
    user = getXtreamUserInfo(await readShortJson(reply)) ?? {};
  } catch (error) {
    // A cancelled request leaves with its abort reason, neither logged nor reported as a failed
    // connection.
    request.signal?.throwIfAborted();
    if (logFailure) logger.error('Failed to load Linkvane provider info:', error);
    throw new ProviderLoadError('connectionFailed', error);
  }
  const nowSeconds = currentSecond();
  const isExpired = isLinkvaneExpiredUserInfo(user, nowSeconds);
  return {
    isExpired,
    providerInfo: {
      maxConnections: user.max_connections as string | undefined,
      activeConnections: user.active_cons as string | undefined,
      expiryDate: user.exp_date as string | undefined,
      validFrom: user.valid_from as string | undefined,
      validUntil: user.valid_until as string | undefined,
      isValidNow: isValidNow(user, isExpired, nowSeconds),
    },
  };
}

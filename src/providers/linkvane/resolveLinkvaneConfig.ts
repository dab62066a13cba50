/*
 * Turns a share link into the addresses of its account. A link that carries a token needs no
 * request; a short link is fetched with the redirect held back and, if that shows no target, once
 * more with it followed. Expiry, a failed request and a missing token end in different errors.
 */
import { fetchProviderUrl } from '../../core/http/fetchProviderUrl';
import { DEFAULT_PROVIDER_FETCH_TIMEOUT_MS } from '../../core/http/fetchWithProxy';
import { translationService } from '../../core/i18n/translationService';
import type { HttpReply } from '../../native/httpClient';
import { InvalidProviderAddressError } from '../InvalidProviderAddressError';
import { readTextWithin } from '../readTextWithin';
import { isLinkvaneExpiredError, LinkvaneExpiredError } from './LinkvaneExpiredError';
import {
  getLinkvaneConfigFromRedirectTarget,
  getLinkvaneConfigFromUrl,
  getLinkvaneRedirectTargetUrl,
  getLinkvaneShortLinkUrl,
  type LinkvaneConfig,
} from './linkvaneConfig';

/** 1 MiB. */
const MAX_ANSWER_BYTES = 1_048_576;
const EXPIRED_ANSWER = 'share link not found or expired';

function targetOf(shortLink: string, reply: HttpReply): string | null {
  // After a followed redirect the token stands in the reply's own address; with the redirect held
  // back it stands in the Location header.
  if (getLinkvaneConfigFromUrl(reply.url)) return reply.url;
  const location = reply.headers.get('Location');
  return location && getLinkvaneRedirectTargetUrl(shortLink, location);
}

async function isExpiredAnswer(reply: HttpReply): Promise<boolean> {
  if (reply.status !== 404 && reply.status !== 410) return false;
  // A body that cannot be read counts as empty, so the link is not called expired without the
  // server saying so.
  const text = await readTextWithin(reply, MAX_ANSWER_BYTES, DEFAULT_PROVIDER_FETCH_TIMEOUT_MS).catch(
    () => '',
  );
  return text?.toLowerCase().includes(EXPIRED_ANSWER) ?? false;
}

/** Some servers show the target only in the redirect, others only where it leads. */
async function fetchRedirectTarget(
  shortLink: string,
  signal: AbortSignal | undefined,
): Promise<string | null> {
  try {
    for (const redirect of ['manual', 'follow'] as const) {
      const reply = await fetchProviderUrl(shortLink, { redirect, signal });
      const target = targetOf(shortLink, reply);
      // Reads the body, so it must come before the cancel below. An expired link ends the loop
      // without a second request.
      if (!target && (await isExpiredAnswer(reply))) throw new LinkvaneExpiredError();
      reply.body?.cancel().catch(() => {});
      if (target) return target;
    }
    return null;
  } catch (error) {
    // The expiry error is thrown inside this try as well; without this line it would turn into a
    // network error.
    if (isLinkvaneExpiredError(error)) throw error;
    throw new Error(translationService.t('networkError', { status: 'Failed' }), { cause: error });
  }
}

export async function resolveLinkvaneConfig(link: string, signal?: AbortSignal): Promise<LinkvaneConfig> {
  const direct = getLinkvaneConfigFromUrl(link);
  if (direct) return direct;
  const shortLink = getLinkvaneShortLinkUrl(link);
  const target = shortLink && (await fetchRedirectTarget(shortLink, signal));
  const config = target && getLinkvaneConfigFromRedirectTarget(shortLink, target);
  // No short link, no target and a target without a token all arrive here as null.
  if (!config) throw new InvalidProviderAddressError('Invalid Linkvane link. No token found.');
  return config;
}

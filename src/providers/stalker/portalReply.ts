import {
  isStalkerSessionExpiredMessage,
  normalizeStalkerMediaId,
} from '../../core/providerAddresses/stalkerIds';
import { decodeXmlReferences } from '../../library/epgLookup/decodeXmlReferences';
import { isJsonObject, type JsonObject } from '../jsonObject';
import { textValue } from '../series/pickFirst';
import { invalidResponse, StalkerProviderError } from './StalkerProviderError';

const refusal = (status?: number, cause?: string) =>
  new StalkerProviderError('auth', 'provider authentication failed', { status, cause });

function errorTextOf({ js }: JsonObject): unknown {
  return isJsonObject(js) ? (js.error ?? js.message) : js;
}

/** What a portal has said. It says nothing at all to a session that it has forgotten, and to what it does not know. */
export function readReply(status: number, text: string): JsonObject {
  const isSuccess = status >= 200 && status < 300;
  const failure = () => new StalkerProviderError('http', 'provider HTTP request failed', { status });
  if (status === 401 || status === 403) throw refusal(status);
  if (isSuccess && text.trim() === '') throw new StalkerProviderError('silent', 'provider gave no answer');
  let reply: unknown;
  try {
    reply = JSON.parse(text);
  } catch {
    if (!isSuccess) throw failure();
    // Refusals are one line, without JSON around it.
    throw isStalkerSessionExpiredMessage(text)
      ? refusal(status)
      : invalidResponse('provider returned invalid JSON');
  }
  // Where there is no category, some leave out all that is usually around the list.
  const record = isJsonObject(reply) ? reply : { js: reply };
  if (isStalkerSessionExpiredMessage(errorTextOf(record))) throw refusal(status);
  if (!isSuccess) throw failure();
  return record;
}

/** Of the answer to a handshake. A portal that gives none knows no such device. */
export function readToken({ js }: JsonObject): string {
  const greeting = isJsonObject(js) ? js : {};
  if (greeting.token === null) throw refusal();
  const token = textValue(greeting.token ?? (isJsonObject(greeting.data) ? greeting.data.token : undefined));
  if (!token) throw invalidResponse('provider handshake returned no token');
  return token;
}

/** Portals write to the screen of a set-top box. */
function plainText(html: unknown): string | undefined {
  const text = textValue(html)?.replace(/<[^>]*>/g, ' ') ?? '';
  return decodeXmlReferences(text).replace(/\s+/g, ' ').trim() || undefined;
}

/** What the portal knows of the device. To one that it refuses it names nobody, or says so, with a reason perhaps. */
export function readProfile({ js }: JsonObject): JsonObject {
  if (!isJsonObject(js)) throw invalidResponse('provider profile is invalid');
  const isRefused = ['1', '2'].includes(String(js.status));
  if (isRefused || !(normalizeStalkerMediaId(js) || textValue(js.login)))
    throw refusal(undefined, plainText(js.block_msg));
  return js;
}

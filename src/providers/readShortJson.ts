import { LARGE_PROVIDER_FETCH_TIMEOUT_MS } from '../core/http/fetchWithProxy';
import type { HttpReply } from '../native/httpClient';
import { readTextWithin } from './readTextWithin';

/** 8 MiB: room for a hundred thousand categories. */
const MAX_BYTES = 8_388_608;

/** Reads what a server says of an account or of its categories. */
export async function readShortJson(reply: HttpReply): Promise<unknown> {
  const text = await readTextWithin(reply, MAX_BYTES, LARGE_PROVIDER_FETCH_TIMEOUT_MS);
  if (text === null) throw new Error('The reply of the server is too large');
  return JSON.parse(text);
}

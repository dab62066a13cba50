import { httpClient } from '../native/httpClient';
import { getAndroidBaseUpdateEndpoints } from './androidUpdateEndpoints';
import { isAndroidSelfHostedUpdateEnabled } from './isAndroidSelfHostedUpdateEnabled';
import type { AndroidUpdateMetadata } from './shouldPromptForAndroidBaseUpdate';

/** Null when the server describes no package. */
export async function fetchAndroidBaseUpdateMetadata(): Promise<AndroidUpdateMetadata | null> {
  if (!isAndroidSelfHostedUpdateEnabled()) return null;
  const reply = await httpClient.request(getAndroidBaseUpdateEndpoints().metadataUrl, {
    headers: { accept: 'application/json', 'cache-control': 'no-cache' },
  });
  return reply.ok ? ((await reply.json()) as AndroidUpdateMetadata | null) : null;
}

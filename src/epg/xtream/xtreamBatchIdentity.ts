import type { ProviderProfile } from '../../core/providerProfile';
import { cryptoService } from '../../native/crypto';

const PREFIX = 'vlp-complete-xtream-batch-v1:';

/** Stored in place of a server's entity tag, it tells that a guide came from this batch of this configuration. */
export async function buildXtreamBatchIdentity(
  profile: ProviderProfile,
  epgUrls: readonly string[],
): Promise<string> {
  const { type, url, username, password = '' } = profile;
  const login = type === 'xtream' ? [username, password] : [null, null];
  return (
    PREFIX +
    (await cryptoService.sha256Hex(
      JSON.stringify(['complete-xtream-batch-v1', type, url, ...login, epgUrls]),
    ))
  );
}

export function isXtreamBatchIdentity(etag: string): boolean {
  return etag.startsWith(PREFIX);
}

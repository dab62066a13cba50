import type { ProviderSyncCrypto } from '../../native/providerSyncCrypto';
import { isRecord, type JsonRecord } from './jsonChecks';
import { type ProviderSyncSource, sourceOf } from './ProviderSyncSource';

/** Members by name, so that the order in which a device built them does not count. Lists keep theirs. */
function canonicalize(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(canonicalize);
  if (!isRecord(value)) return value;
  // Without a prototype: "__proto__" can be the name of a member.
  const sorted: JsonRecord = Object.create(null);
  for (const name of Object.keys(value).sort()) sorted[name] = canonicalize(value[name]);
  return sorted;
}

/** The same text for the same content, whatever the order of members. */
export function canonicalProviderSyncSource(source: ProviderSyncSource): string {
  const { globalAdditionalEpgUrls, ...content } = sourceOf(source);
  return JSON.stringify(
    canonicalize(globalAdditionalEpgUrls?.length ? { ...content, globalAdditionalEpgUrls } : content),
  );
}

/**
 * Names the content of a source. What a provider reports of an account is no content: every load brings other numbers,
 * and two devices that nobody has touched would differ.
 */
export function contentDigest(source: ProviderSyncSource, crypto: ProviderSyncCrypto): Promise<string> {
  const profiles = source.profiles.map(({ providerInfo, ...profile }) => profile);
  return crypto.digest(canonicalProviderSyncSource({ ...source, profiles }));
}

import { jsonPieces } from '../../core/storage/jsonPieces';
import { eachInTurns } from '../../core/timing/eachInTurns';
import type { ProviderSyncCrypto } from '../../native/providerSyncCrypto';
import { isRecord } from './jsonChecks';
import { type ProviderSyncSource, sourceOf } from './ProviderSyncSource';
import { thingsOfGuides, thingsOfProvider } from './providerThings';
import { thingsOf } from './syncedThings';

/** Members by name, so that the order in which a device built them does not count. Lists keep theirs. */
function sortMembers(value: unknown): unknown {
  if (!isRecord(value)) return value;
  const names = Object.keys(value).sort();
  // "__proto__" can be the name of a member: nothing may be assigned by name here.
  return Object.fromEntries(names.map((name) => [name, value[name]]));
}

/** The same text for the same content, whatever the order of members. It may have megabytes, and comes in pieces. */
export function canonicalProviderSyncSource(source: ProviderSyncSource): Iterable<string> {
  const { globalAdditionalEpgUrls, ...content } = sourceOf(source);
  return jsonPieces(
    globalAdditionalEpgUrls?.length ? { ...content, globalAdditionalEpgUrls } : content,
    sortMembers,
  );
}

/** By them a device knows later what has changed. */
export interface ContentDigests {
  contentDigest: string;
  /** Of what holds logins: the providers, and the guides for all of them. */
  providersDigest?: string;
  /** The same one by one: only digests, as they hold logins. Earlier versions do not know them. */
  providerThings?: string[];
  /** All else that people change, one by one. */
  things?: number[];
}

export interface DigestedSource<Source extends ProviderSyncSource = ProviderSyncSource> {
  source: Source;
  digests: Required<ContentDigests>;
}

const digested = new WeakMap<ProviderSyncSource, Required<ContentDigests>>();

/**
 * Names the content of a source, which does not change any more. What a provider reports of an account is no content:
 * every load brings other numbers, and two devices that nobody has touched would differ.
 */
export async function digestContent(
  source: ProviderSyncSource,
  crypto: ProviderSyncCrypto,
): Promise<Required<ContentDigests>> {
  const known = digested.get(source);
  if (known) return known;
  const profiles = source.profiles.map(({ providerInfo, ...profile }) => profile);
  // Two people who type the same new login never do so at the same moment.
  const providers = profiles.map(({ updatedAt, ...profile }) => profile);
  const guides = source.globalAdditionalEpgUrls ?? [];
  const things: number[] = [];
  await eachInTurns(thingsOf(source), (thing) => things.push(thing));
  const providerThings: string[] = [];
  for (const thing of [
    ...profiles.flatMap((profile) => [...thingsOfProvider(profile)]),
    ...thingsOfGuides(source),
  ]) {
    providerThings.push(await crypto.digest(thing));
  }
  const digests = {
    contentDigest: await crypto.digest(canonicalProviderSyncSource({ ...source, profiles })),
    providersDigest: await crypto.digest(jsonPieces({ providers, guides }, sortMembers)),
    providerThings,
    things,
  };
  digested.set(source, digests);
  return digests;
}

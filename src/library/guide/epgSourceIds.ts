const PREFIX = 'xmltv-source:';

/** Under ids with this beginning lie the imported copies of a profile's guide documents. */
export function epgSourceIdPrefix(profileId: string): string {
  return `${PREFIX}${profileId}:`;
}

export function isEpgSourceId(id: string): boolean {
  return id.startsWith(PREFIX);
}

/** True for the ids of a profile's sources; written as a range so that the indexes serve it. */
export const IS_SOURCE_OF_PROFILE = '(provider_id >= ? AND provider_id < ?)';

export function sourceIdRange(profileId: string): [from: string, before: string] {
  const prefix = epgSourceIdPrefix(profileId);
  // ";" follows ":", so between the two lies whatever begins with the prefix and nothing else.
  return [prefix, `${prefix.slice(0, -1)};`];
}

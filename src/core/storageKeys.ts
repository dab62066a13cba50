/** Each key moves to its present name when it is first read. */
export const LEGACY_PROVIDER_STORAGE_KEY_BY_CURRENT: ReadonlyMap<string, string> = new Map([
  ['vl.v4.providers', 'IPTV_PROFILES'],
  ['vl.v4.current-provider', 'IPTV_CURRENT_PROFILE'],
]);

/** For loads that the user asked for: no cache on the way may answer them. */
export function noCacheHeaders(forceUpdate: boolean | undefined): Record<string, string> {
  return forceUpdate ? { 'Cache-Control': 'no-cache', Pragma: 'no-cache' } : {};
}

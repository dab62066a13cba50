const HOST_NAME = /^[a-z0-9.-]+\.[a-z]{2,}(?:\/|$)/i;

function escapeAddress(address: string): string {
  try {
    return encodeURI(address);
  } catch {
    // Half of a surrogate pair; it has no UTF-8 form.
    return encodeURI(address.toWellFormed());
  }
}

/** Servers name pictures in many ways; gives an absolute address or nothing. */
export function normalizeXtreamImageUrl(value: unknown, serverUrl: string): string | undefined {
  if (typeof value !== 'string') return undefined;
  const address = value.trim().replaceAll('\\/', '/');
  if (!address) return undefined;
  if (/^https?:\/\//i.test(address)) return address;
  if (address.startsWith('//')) return `https:${address}`;
  if (address.startsWith('/')) return escapeAddress(serverUrl + address);
  if (address.startsWith('www.') || HOST_NAME.test(address)) return escapeAddress(`https://${address}`);
  // A path without a leading "/"; what has a ":" before it is an address of another scheme.
  const slash = address.indexOf('/');
  const colon = address.indexOf(':');
  const isPath = slash > 0 && slash < address.length - 1 && (colon === -1 || slash < colon);
  return isPath ? escapeAddress(`${serverUrl}/${address}`) : undefined;
}

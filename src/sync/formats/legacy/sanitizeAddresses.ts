import { isFilledText, isHttpAddress } from '../jsonChecks';

function parseHttpUrl(value: unknown): URL | undefined {
  if (!isFilledText(value) || !isHttpAddress(value.trim())) return undefined;
  return URL.parse(value.trim()) ?? undefined;
}

/** The server's address without secrets; a portal is told apart by its path too. */
export function sanitizeProviderSyncOrigin(address: unknown, keepPath = false): string | undefined {
  const url = parseHttpUrl(address);
  if (!url || !keepPath) return url?.origin;
  const path = url.pathname.replace(/\/+/g, '/').replace(/\/$/, '');
  return url.origin + path;
}

/** The name of an icon, or a picture's address that carries nothing but the address. */
export function sanitizeProviderSyncAssetUrl(value: unknown): string | undefined {
  if (!isFilledText(value)) return undefined;
  const text = value.trim();
  if (/^[\w-]{1,64}$/.test(text)) return text;
  const url = parseHttpUrl(text);
  return url && !url.username && !url.password && !url.search && !url.hash ? url.href : undefined;
}

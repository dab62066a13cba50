const BARE_HOST = /^[a-z\d.-]+\.[a-z]{2,}$/i;

function withScheme(text: string): string | undefined {
  if (text.startsWith('//')) return `https:${text}`;
  if (/^https?:\/\//i.test(text)) return text;
  const [host = ''] = text.split('/', 1);
  if (text.startsWith('www.') || BARE_HOST.test(host)) return `https://${text}`;
  return undefined;
}

/** An address that an image view can load, from what providers give as covers and icons. */
export function getPosterUri(text: string | null | undefined): string | undefined {
  const address = withScheme((text ?? '').trim().replaceAll('\\/', '/'));
  // Half a surrogate pair has no bytes, and encoding it would throw.
  return address && encodeURI(address.toWellFormed());
}

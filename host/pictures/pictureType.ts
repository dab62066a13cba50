const SIGNATURES: readonly [type: string, pattern: RegExp][] = [
  ['image/png', /^\x89PNG\r\n\x1A\n/],
  ['image/jpeg', /^\xFF\xD8\xFF/],
  ['image/gif', /^GIF8[79]a/],
  ['image/webp', /^RIFF.{4}WEBP/s],
  ['image/avif', /^.{4}ftypavi[fs]/s],
  ['image/x-icon', /^\0\0\x01\0/],
  ['image/bmp', /^BM.{12}[\x0C\x28\x34\x38\x40\x6C\x7C]\0\0\0/s],
  // A byte-order mark, a declaration or a comment may stand before the drawing; other markup may not.
  ['image/svg+xml', /^(?:\xEF\xBB\xBF)?\s*(?=<(?:\?xml|!--|!doctype svg|svg)).*<svg[\s>]/is],
];

/** The type of a picture by its first bytes, whatever its server calls it; null for anything else. */
export function pictureType(bytes: Buffer): string | null {
  const start = bytes.toString('latin1', 0, 4096);
  return SIGNATURES.find(([, pattern]) => pattern.test(start))?.[0] ?? null;
}

const FNV_PRIME = 0x01000193;

// An import makes four of these for each item, and `toString` alone would take a tenth of its time.
const BYTES = Array.from({ length: 256 }, (_, byte) => byte.toString(16).padStart(2, '0'));
const toHex = (hash: number) =>
  BYTES[hash >>> 24]! + BYTES[(hash >>> 16) & 255] + BYTES[(hash >>> 8) & 255] + BYTES[hash & 255];

/** Two 32-bit FNV-1a hashes over the text's UTF-16 code units. */
function hash<T>(text: string, join: (first: number, second: number) => T): T {
  let first = 0x811c9dc5;
  let second = 0x9e3779b9;
  for (let index = 0; index < text.length; index += 1) {
    const unit = text.charCodeAt(index);
    first = Math.imul(first ^ unit, FNV_PRIME);
    second = Math.imul(second ^ unit, FNV_PRIME);
  }
  return join(first, second);
}

/** 16 hexadecimal digits. Stored ids are built of them. */
export const fingerprint = (text: string): string =>
  hash(text, (first, second) => toHex(first) + toHex(second));

/** As many bits as a whole number holds: half a million of them take far less room than texts. */
export const fingerprintNumber = (text: string): number =>
  hash(text, (first, second) => (first >>> 0) * 2 ** 20 + (second >>> 12));

const FNV_PRIME = 0x01000193;

// An import makes four of these for each item, and `toString` alone would take a tenth of its time.
const BYTES = Array.from({ length: 256 }, (_, byte) => byte.toString(16).padStart(2, '0'));
const toHex = (hash: number) =>
  BYTES[hash >>> 24]! + BYTES[(hash >>> 16) & 255] + BYTES[(hash >>> 8) & 255] + BYTES[hash & 255];

/** 16 hexadecimal digits: two 32-bit FNV-1a hashes over the text's UTF-16 code units. Stored ids are built of them. */
export function fingerprint(text: string): string {
  let first = 0x811c9dc5;
  let second = 0x9e3779b9;
  for (let index = 0; index < text.length; index += 1) {
    const unit = text.charCodeAt(index);
    first = Math.imul(first ^ unit, FNV_PRIME);
    second = Math.imul(second ^ unit, FNV_PRIME);
  }
  return toHex(first) + toHex(second);
}

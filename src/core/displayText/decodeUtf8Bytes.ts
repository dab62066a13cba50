// A byte order mark is text like any other here: dropping it would make two different texts equal.
const strictDecoder = new TextDecoder('utf-8', { fatal: true, ignoreBOM: true });

/** The text of the bytes, or `null` when any of them is not valid UTF-8. */
export function decodeUtf8Bytes(bytes: ArrayLike<number>): string | null {
  try {
    return strictDecoder.decode(Uint8Array.from(bytes));
  } catch {
    return null;
  }
}

/** Whether anyone on the way can read what is sent to one of the addresses. */
export const usesUnencryptedHttpTransport = (...addresses: (string | undefined)[]): boolean =>
  addresses.some((address) => /^\s*http:\/\//i.test(address ?? ''));

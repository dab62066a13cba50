/** Some connections die without a word, as when a router gets a new address at night: another one may do better. */
export const SILENCE_MS = 10_000;

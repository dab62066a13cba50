export const LAN_EDITOR_LIMITS = {
  /** How long a browser waits for the approval. */
  pairingMs: 120_000,
  /** Access ends when it is not used for so long, */
  idleMs: 600_000,
  /** and after this time anyway. */
  absoluteMs: 1_800_000,
  headerBytes: 8_192,
  requestBytes: 32_768,
  responseBytes: 262_144,
  pageSize: 100,
  titleLength: 512,
  idLength: 1_024,
} as const;

const encoder = new TextEncoder();

export const utf8ByteLength = (text: string): number => encoder.encode(text).length;

/** 300 MiB: the largest guide document that is imported. */
export const MAX_NATIVE_XMLTV_STREAM_BYTES = 314_572_800;

/** Reads a Content-Length header. */
export function parseContentLengthBytes(text: string | null | undefined): number | undefined {
  const bytes = text ? Number(text) : Number.NaN;
  return Number.isFinite(bytes) && bytes >= 0 ? bytes : undefined;
}

/** An unknown size is never too large. */
export function isNativeXmltvPayloadTooLarge(
  bytes: number | null | undefined,
  max = MAX_NATIVE_XMLTV_STREAM_BYTES,
): boolean {
  return typeof bytes === 'number' && bytes > max;
}

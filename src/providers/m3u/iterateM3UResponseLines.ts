import type { CacheFile } from '../cacheFile';
import { M3UResponseStreamError } from './M3UResponseStreamError';

const MAX_LINE_CHARACTERS = 1_048_576;
const FILE_CHUNK_BYTES = 262_144;
/** A longer text gets memory of its own from the system each time, and takes five times as long to decode. */
const DECODED_BYTES = 65_536;

export interface M3UResponse {
  body?: ReadableStream<Uint8Array> | null;
  headers: { get(name: string): string | null };
}

export interface M3ULineOptions {
  maxBytes: number;
  /** The playlist as it was downloaded into the cache directory. */
  nativeFile?: Pick<CacheFile, 'size' | 'open'>;
  /** Gets the last line if no line feed ends it. */
  onUnfinishedLine?(line: string): void;
}

/** Gives the lines on demand: the next piece is read only when a line is asked for that it must hold. */
export function iterateM3UResponseLines(
  response: M3UResponse,
  options: M3ULineOptions,
): AsyncGenerator<string, void, undefined> {
  return splitLines(readPieces(response, options), options);
}

async function* readPieces(
  response: M3UResponse,
  { maxBytes, nativeFile }: M3ULineOptions,
): AsyncGenerator<Uint8Array> {
  if (response.body) {
    yield* readBody(response.body);
    return;
  }
  const declared = Number(response.headers.get('content-length'));
  if (Number.isSafeInteger(declared) && declared > maxBytes)
    throw new M3UResponseStreamError('response-too-large');
  if (!nativeFile) throw new M3UResponseStreamError('body-unavailable');
  if (nativeFile.size !== null && nativeFile.size > maxBytes)
    throw new M3UResponseStreamError('response-too-large');
  yield* readFile(nativeFile);
}

async function* readBody(body: ReadableStream<Uint8Array>): AsyncGenerator<Uint8Array> {
  const reader = body.getReader();
  let ended = false;
  try {
    for (;;) {
      const { done, value } = await reader.read();
      if (done) {
        ended = true;
        return;
      }
      yield value;
    }
  } finally {
    // The failure that ended the reading matters, not one of the clean-up.
    if (!ended) await reader.cancel().catch(() => {});
    reader.releaseLock();
  }
}

async function* readFile(file: Pick<CacheFile, 'open'>): AsyncGenerator<Uint8Array> {
  const handle = await file.open();
  try {
    for (;;) {
      const chunk = await handle.read(FILE_CHUNK_BYTES);
      if (chunk.length === 0) return;
      for (let start = 0; start < chunk.length; start += DECODED_BYTES) {
        yield chunk.subarray(start, start + DECODED_BYTES);
      }
    }
  } finally {
    await handle.close();
  }
}

async function* splitLines(
  chunks: AsyncIterable<Uint8Array>,
  { maxBytes, onUnfinishedLine }: M3ULineOptions,
): AsyncGenerator<string> {
  const decoder = new TextDecoder();
  let received = 0;
  let pending = '';
  for await (const chunk of chunks) {
    received += chunk.length;
    if (received > maxBytes) throw new M3UResponseStreamError('response-too-large');
    const text = decoder.decode(chunk, { stream: true });
    let start = 0;
    for (let end = text.indexOf('\n'); end !== -1; end = text.indexOf('\n', start)) {
      yield finishLine(pending + text.slice(start, end));
      pending = '';
      start = end + 1;
    }
    pending += text.slice(start);
    // An unfinished line must not fill the memory while its end is awaited.
    checkLength(pending);
  }
  pending += decoder.decode();
  if (!pending) return;
  yield finishLine(pending);
  onUnfinishedLine?.(pending);
}

function finishLine(line: string): string {
  checkLength(line);
  return line.endsWith('\r') ? line.slice(0, -1) : line;
}

function checkLength(line: string): void {
  if (line.length > MAX_LINE_CHARACTERS) throw new M3UResponseStreamError('line-too-large');
}

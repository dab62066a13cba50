import type { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { setTimeout as wait } from 'node:timers/promises';
import type { StreamExchange } from './StreamSource';

export interface Content {
  type: string;
  bytes: number;
  /** The bytes from one up to another. */
  read(from: number, to: number): Readable;
  /** The connection breaks when this byte is due. */
  breaksAt?: number;
  /** Says of its ranges how long the file is, as the servers of most accounts do, and knows no last bytes. */
  namesLength?: boolean;
  /** Of a server that sends no faster, but for the first seconds. Otherwise all is under way at once. */
  bytesPerSecond?: number;
}

const HEAD_START_SECONDS = 10;

/** Sends a file, or what of it the reader asked for. */
export async function sendRange({ request, response }: StreamExchange, content: Content): Promise<void> {
  const { type, bytes, read, breaksAt = bytes, bytesPerSecond, namesLength } = content;
  const [, first = '', last = ''] = /^bytes=(\d*)-(\d*)$/.exec(request.headers.range ?? '') ?? [];
  const isPart = first !== '' || last !== '';
  const hasLastBytes = first === '' && isPart && !namesLength;
  const from = hasLastBytes ? Math.max(0, bytes - Number(last)) : Number(first);
  const to = hasLastBytes || last === '' ? bytes : Math.min(bytes, Number(last) + 1);
  if (isPart && from >= to) {
    response.writeHead(416, { 'Content-Range': `bytes */${bytes}` }).end();
    return;
  }
  response.writeHead(isPart ? 206 : 200, {
    'Content-Type': type,
    'Content-Length': to - from,
    'Accept-Ranges': namesLength ? `0-${bytes}` : 'bytes',
    ...((isPart || namesLength) && { 'Content-Range': `bytes ${from}-${to - 1}/${bytes}` }),
  });
  if (request.method === 'HEAD') return void response.end();
  const isWhole = to <= breaksAt;
  try {
    response.flushHeaders();
    if (from < breaksAt) {
      const body = slowly(read(from, Math.min(to, breaksAt)), bytesPerSecond);
      await pipeline(body, response, { end: isWhole });
    }
    // What was written must reach the reader before the connection goes.
    if (!isWhole) response.write('', () => response.destroy());
  } catch {
    // The reader has had enough.
  }
}

export async function* slowly(
  body: Readable,
  bytesPerSecond = Number.POSITIVE_INFINITY,
): AsyncGenerator<Buffer> {
  const start = performance.now() - HEAD_START_SECONDS * 1000;
  let sent = 0;
  for await (const piece of body) {
    yield piece;
    sent += piece.length;
    const early = start + (sent / bytesPerSecond) * 1000 - performance.now();
    if (early > 0) await wait(early);
  }
}

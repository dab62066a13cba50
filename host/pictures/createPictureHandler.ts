import type { IncomingMessage, ServerResponse } from 'node:http';
import { setTimeout as delay } from 'node:timers/promises';
import { bitmapType } from '../../src/native/bitmapType';
import type { BoundedBytesReply, HttpClient } from '../../src/native/httpClient';
import { KEPT_FREE } from '../keptFree';
import { createDrawer } from './createDrawer';
import type { FolderCache, FolderLimits } from './FolderCache';
import { pictureSources } from './pictureSources';
import { takeFirstFrame } from './takeFirstFrame';

/** What pictures leave free is enough for the next refresh of a library. */
export const PICTURE_LIMITS: FolderLimits = { maxBytes: 512 * 1024 * 1024, keepFree: 2 * KEPT_FREE };

const MAX_PICTURE_BYTES = 32 * 1024 * 1024;
const AT_ONCE = 12;
/** Of those that may have changed and were shown as they are. */
const RENEWED_AT_ONCE = 4;

// Chromium has six connections to the host. Pictures of a dead server must neither hold them for long nor be
// tried again each time that their tile comes into sight.
const PICTURE_MS = 15_000;
/** Channels get new logos at the same address. */
const FRESH_MS = 7 * 86_400_000;
const RETRY_MS = 5 * 60_000;
const REMEMBERED_FAILURES = 10_000;

// A server that is asked for a screen full of pictures at once puts some of them off, mostly for a second.
const LONGEST_PAUSE_MS = 3_000;
const MOST_ATTEMPTS = 3;

/** How long the server wants to be left alone; undefined when it has answered. */
function pauseAfter({ status, rawHeaders }: BoundedBytesReply): number | undefined {
  if (status !== 429 && status !== 503) return undefined;
  const seconds = /^retry-after: *(\d+)/im.exec(rawHeaders)?.[1];
  return seconds === undefined ? undefined : Number(seconds) * 1_000;
}

// These say nothing of the server. A TV that starts before its network would show no pictures for minutes.
const WITHOUT_NETWORK = new Set(['EAI_AGAIN', 'ENOTFOUND', 'ENETDOWN', 'ENETUNREACH']);

/** A mark of the encoding, a declaration or a comment may stand before the drawing; other markup may not. */
const DRAWING = /^(?:\xEF\xBB\xBF|\xFF\xFE|\xFE\xFF)?\s*(?=<(?:\?xml|!--|!doctype svg|svg)).*<svg[\s>]/is;

function isDrawing(bytes: Buffer): boolean {
  // Some are written with two bytes for each letter.
  return DRAWING.test(bytes.toString('latin1', 0, 4096).replaceAll('\0', ''));
}

interface Picture {
  bytes: Buffer;
  type: string;
}

function createTurns(atOnce: number) {
  const waiting: (() => void)[] = [];
  let running = 0;
  return async <Result>(run: () => Promise<Result>): Promise<Result> => {
    if (running < atOnce) running++;
    else await new Promise<void>((resolve) => waiting.push(resolve));
    try {
      return await run();
    } finally {
      const next = waiting.shift();
      if (next) next();
      else running--;
    }
  };
}

export interface PictureHandlerOptions {
  cache: FolderCache;
  httpClient: Pick<HttpClient, 'getBytes'>;
}

/** Answers `GET /picture?of=ADDRESS` with the web picture of that address, as a bitmap, and keeps it on disk. */
export function createPictureHandler({
  cache,
  httpClient,
}: PictureHandlerOptions): (request: IncomingMessage, response: ServerResponse) => Promise<void> {
  const draw = createDrawer();
  const failedUntil = new Map<string, number>();
  const inTurn = createTurns(AT_ONCE);
  const inTurnOfRenewals = createTurns(RENEWED_AT_ONCE);

  function rememberFailure(address: string, retryMs = RETRY_MS): void {
    if (failedUntil.size >= REMEMBERED_FAILURES) failedUntil.clear();
    failedUntil.set(address, Date.now() + Math.min(retryMs, RETRY_MS));
  }

  /** Null for what is no picture, and for one that a page could not bear. One that only moves too much stands still. */
  async function readPicture(bytes: Buffer, gone: AbortSignal): Promise<Picture | null> {
    const drawn = isDrawing(bytes) ? await draw(bytes, gone) : bytes;
    const bitmap = drawn && (bitmapType(drawn) ? drawn : takeFirstFrame(drawn));
    const type = bitmap && bitmapType(bitmap);
    return type ? { bytes: bitmap, type } : null;
  }

  async function download(address: string, userAgent: string, gone: AbortSignal): Promise<BoundedBytesReply> {
    const refuseAbove = (bytes: number) => {
      if (bytes > MAX_PICTURE_BYTES) throw new Error('The picture is too large');
    };
    // Node.js 20 forgets an `AbortSignal.timeout` that nobody but `AbortSignal.any` holds.
    const late = new AbortController();
    const timer = setTimeout(() => late.abort(), PICTURE_MS);
    try {
      return await httpClient.getBytes(address, {
        headers: { 'User-Agent': userAgent, Accept: 'image/*' },
        signal: AbortSignal.any([gone, late.signal]),
        keepsIdentity: false,
        onHeaders: (_status, length) => refuseAbove(Number(length)),
        onBytes: refuseAbove,
      });
    } finally {
      clearTimeout(timer);
    }
  }

  /** Also asks again after a short pause, where the server wants one. */
  async function ask(source: string, userAgent: string, gone: AbortSignal): Promise<BoundedBytesReply> {
    for (let attempt = 1; ; attempt++) {
      const reply = await inTurn(() => download(source, userAgent, gone));
      const pause = pauseAfter(reply);
      if (pause === undefined || pause > LONGEST_PAUSE_MS || attempt === MOST_ATTEMPTS) return reply;
      await delay(pause, undefined, { signal: gone });
    }
  }

  async function fetchPicture(
    address: string,
    userAgent: string,
    gone: AbortSignal,
  ): Promise<Picture | null> {
    if ((failedUntil.get(address) ?? 0) > Date.now()) return null;
    let pause: number | undefined;
    try {
      for (const source of pictureSources(address)) {
        const reply = await ask(source, userAgent, gone);
        pause = pauseAfter(reply);
        // The other sources are on the same server.
        if (pause !== undefined) break;
        const { buffer, byteOffset, byteLength } = reply.body;
        const isThere = reply.status === 200;
        const picture = isThere && (await readPicture(Buffer.from(buffer, byteOffset, byteLength), gone));
        if (picture) return picture;
      }
    } catch (error) {
      // Nothing is known about a picture whose tile went out of sight meanwhile.
      if (gone.aborted || WITHOUT_NETWORK.has(String((error as { code?: unknown }).code))) return null;
    }
    rememberFailure(address, pause);
    return null;
  }

  return async (request, response) => {
    const address = new URL(request.url ?? '', 'http://host').searchParams.get('of') ?? '';
    const gone = new AbortController();
    response.on('close', () => gone.abort());
    const kept = await cache.read(address);
    const keptPicture = kept && (await readPicture(kept, gone.signal));
    if (kept && !keptPicture) await cache.remove(address);
    const userAgent = request.headers['user-agent'] ?? '';
    const picture = keptPicture ?? (await fetchPicture(address, userAgent, gone.signal));
    if (!picture) {
      response.writeHead(404, { 'Cache-Control': 'no-store' }).end();
      return;
    }
    const { bytes, type } = picture;
    response.writeHead(200, {
      'Content-Type': type,
      'Content-Length': bytes.length,
      'Cache-Control': 'private, max-age=86400',
      'X-Content-Type-Options': 'nosniff',
    });
    response.end(bytes);
    let next = bytes;
    if (bytes === kept) {
      if ((await cache.ageOf(address)) < FRESH_MS) return;
      // The next one to look sees it. Without an answer the old one is good for another week.
      const renewed = await inTurnOfRenewals(() =>
        fetchPicture(address, userAgent, new AbortController().signal),
      );
      next = renewed?.bytes ?? kept;
    }
    // A full disk costs a picture its place there, not the page its picture.
    await cache.write(address, next).catch(() => {});
  };
}

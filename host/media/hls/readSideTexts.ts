import { setTimeout as wait } from 'node:timers/promises';
import type { Cue } from '../../../src/native/playerKit/ConvertedItem';
import type { ProviderAnswer } from '../ProviderAnswer';
import { readCues, readSeconds } from '../readCues';
import { readText } from '../readText';
import { readWebAddress } from '../readWebAddress';
import { CLOCK } from '../transport/readTime';
import { openLock } from './openLock';
import type { Pictures } from './picturesOf';
import { headerOf, type Piece, type PiecePlaylist, readPiecePlaylist } from './readPlaylist';

type Ask = (url: URL, range?: string) => Promise<ProviderAnswer>;

/** Players begin so many pieces before the end of a live stream. */
const LIVE_START = 3;
const LEAST_PAUSE_SECONDS = 2;
/** Where the playlist cannot be had. */
const LONG_PAUSE_SECONDS = 10;
const LOOK_MS = 200;
/** Some servers count the clocks of texts and pictures in different ways. */
const MOST_LOOKS = 50;
/** Both tell the same moment. Where this is missing, both begin at 0. */
const LOCAL_TIME = /^X-TIMESTAMP-MAP=.*LOCAL:([\d:.]+)/m;
const CLOCK_TIME = /^X-TIMESTAMP-MAP=.*MPEGTS:(\d+)/m;
/** The texts of a whole film take a tenth of this. */
const MOST_BYTES = 2 * 1024 * 1024;

/** Reads subtitles that lie beside the pictures, in a playlist of their own. What cannot be had is left out. */
export async function* readSideTexts(
  url: URL,
  ask: Ask,
  pictures: Pictures,
  signal: AbortSignal,
): AsyncGenerator<Cue, void> {
  const { from, isLive } = pictures;
  let next: number | undefined;
  for (;;) {
    const playlist = await openPlaylist(url, ask);
    signal.throwIfAborted();
    const { pieces = [], firstNumber = 0 } = playlist ?? {};
    let end = 0;
    for (const [index, piece] of pieces.entries()) {
      const start = end;
      end += piece.seconds;
      const number = firstNumber + index;
      const isPast = isLive ? index < pieces.length - LIVE_START : end <= from;
      if (next === undefined ? isPast : number < next) continue;
      const patience = isLive ? MOST_LOOKS : Number.POSITIVE_INFINITY;
      for (let look = 0; look < patience && !pictures.haveReached(start, piece.clock); look++)
        await wait(LOOK_MS, undefined, { signal });
      yield* await readPiece(piece, number, playlist!.base, ask, pictures);
      next = number + 1;
    }
    if (playlist && !isLive) return;
    const seconds = pieces.at(-1)?.seconds ?? LONG_PAUSE_SECONDS;
    await wait(Math.max(LEAST_PAUSE_SECONDS, seconds) * 1000, undefined, { signal });
  }
}

async function openPlaylist(url: URL, ask: Ask): Promise<PiecePlaylist | null> {
  try {
    const answer = await ask(url);
    return readPiecePlaylist(await readText(answer), answer.facts.url);
  } catch {
    return null;
  }
}

async function readPiece(
  { address, range, lock, clock }: Piece,
  number: number,
  base: URL,
  ask: Ask,
  { from, placeOf }: Pictures,
): Promise<Cue[]> {
  const url = readWebAddress(address, base);
  const open = lock && (await openLock(lock, number, base, ask));
  if (!url || open === null) return [];
  const answer = await ask(url, range && headerOf(range)).catch(() => null);
  const bytes = (await answer?.look(MOST_BYTES).catch(() => null)) ?? Buffer.alloc(0);
  answer?.close();
  const text = (open ? withoutFilling(open(bytes)) : bytes).toString().replace(/\r\n?/g, '\n');
  const local = readSeconds(LOCAL_TIME.exec(text)?.[1] ?? '0');
  const zero = Number(CLOCK_TIME.exec(text)?.[1] ?? 0) - local * CLOCK;
  const place = (second: number) => placeOf(zero + second * CLOCK, clock);
  return readCues(text)
    .map((cue) => ({ ...cue, start: place(cue.start), end: place(cue.end) }))
    .filter(({ end }) => end > from);
}

/** Locked pieces are filled up to whole blocks, with bytes that tell their number. */
const withoutFilling = (bytes: Buffer) => bytes.subarray(0, -(bytes.at(-1) ?? 0) || undefined);

import { SequentialReader } from '../file/SequentialReader';
import { MediaError } from '../MediaError';
import type { AnswerFacts, ProviderAnswer } from '../ProviderAnswer';
import { findPackets, PACKET_BYTES } from './findPackets';
import { LiveReel } from './LiveReel';
import { readDuration } from './readDuration';

/** A picture can begin at a key frame alone. There is one every few seconds. */
const SECONDS_BEFORE = 3;
/** More of it would take longer to read than another look. */
const MOST_SECONDS_BEFORE = 12;
const MOST_LOOKS = 5;
/** In which there is a picture or a sound that names its time. */
const LOOKED_AT_BYTES = 128 * 1024;
const PIECE_BYTES = 64 * 1024;

export interface OpenedRecording {
  pieces: AsyncIterable<Buffer>;
  /** Seconds from the start of the recording. */
  startsAt: number;
}

type Ask = (range: string) => Promise<ProviderAnswer>;

/** Reads a recorded transport stream from shortly before a place in it to its end. */
export async function openRecording(place: number, duration: number, ask: Ask): Promise<OpenedRecording> {
  const { answer, startsAt } = await openNear(place, duration, ask);
  const reader = new SequentialReader(ask, answer);
  return { pieces: readOn(reader, answer.facts), startsAt };
}

/** The same for the converter, which has to begin with the tables and a whole picture. */
export async function openRecordingAtEntry(
  place: number,
  duration: number,
  ask: Ask,
): Promise<OpenedRecording> {
  const start = await (await ask('bytes=0-')).look(LOOKED_AT_BYTES);
  const { pieces } = await openRecording(place, duration, ask);
  const { packets } = await new LiveReel(pieces).read(0);
  const [tables, first] = [await packets.next(), await packets.next()];
  if (tables.done || first.done) throw new MediaError('noMedia');
  async function* readAll() {
    yield tables.value as Buffer;
    yield first.value as Buffer;
    yield* packets;
  }
  return { pieces: readAll(), startsAt: readDuration(start, first.value, 'first') };
}

async function* readOn(reader: SequentialReader, { offset, size }: AnswerFacts): AsyncGenerator<Buffer> {
  const end = size ?? 0;
  for (let at = offset; at < end; at += PIECE_BYTES)
    yield await reader.read(at, Math.min(at + PIECE_BYTES, end));
}

/**
 * Its bytes and its seconds do not run alike, and each look takes a connection: the place is reckoned from what the
 * looks before have shown.
 */
async function openNear(
  place: number,
  duration: number,
  ask: Ask,
): Promise<{ answer: ProviderAnswer; startsAt: number }> {
  const first = await ask('bytes=0-');
  const start = await first.look(LOOKED_AT_BYTES);
  const offset = Math.max(0, findPackets(start));
  let before = { byte: offset, second: 0 };
  let after = { byte: first.facts.size ?? 0, second: duration };
  for (let look = 1; place > MOST_SECONDS_BEFORE && after.second > before.second; look++) {
    const share = (place - SECONDS_BEFORE - before.second) / (after.second - before.second);
    const packet = Math.floor((before.byte + share * (after.byte - before.byte) - offset) / PACKET_BYTES);
    const byte = offset + packet * PACKET_BYTES;
    const answer = await ask(`bytes=${byte}-`);
    const second = readDuration(start, await answer.look(LOOKED_AT_BYTES), 'first');
    const isNear = second <= place && second >= place - MOST_SECONDS_BEFORE;
    if (isNear || look === MOST_LOOKS) return { answer, startsAt: second };
    if (second > place) after = { byte, second };
    else before = { byte, second };
  }
  return { answer: first, startsAt: 0 };
}

import { Readable } from 'node:stream';
import { setTimeout as wait } from 'node:timers/promises';
import type { Recording } from './recording';
import type { StreamSource } from './StreamSource';
import { type Content, sendRange } from './sendRange';
import { type SentWhole, sendWhole } from './sendWhole';
import { PACKET_BYTES } from './transportPacket';

/** What the server of an archive does worse than others. */
export interface ArchiveFaults {
  sends?: SentWhole;
  /** The encoder was started anew on the way: its clock, too. */
  clockJumps?: boolean;
  /** So many bytes are missing at both ends, which lie within a packet. */
  cutBytes?: number;
  /** So many packets of the next picture come as well. */
  runsOn?: number;
  /** It has lost all but so many seconds of each programme, and says nothing of it. */
  keptSeconds?: number;
  /** This minute of each half hour is gone: it is left out, and nothing can begin with it. */
  lostMinute?: number;
  /** So many bytes that it promises do not come: the connection breaks. */
  missingBytes?: number;
  /** No faster than people watch. */
  isSlow?: boolean;
  /** Sends the programme from its beginning, whatever start the address names. */
  heedsNoStart?: boolean;
  /**
   * It keeps a file for each minute, and sends a part from the start of the file in which it lies, or even from the very
   * first one. Its headers name the part that was asked for.
   */
  sendsPartsFrom?: 'their minute' | 'the beginning';
}

/** What somebody asks an archive for. */
export interface PastTime {
  startMs: number;
  seconds: number;
}

const PACKETS_AT_A_TIME = 1000;
const PACE_MS = 50;
const DAY_MS = 86_400_000;
const MINUTE_MS = 60_000;
/** Of the programme, what lies before the jump. */
const BEFORE_JUMP = 0.4;
/** What the clock shows at the beginning, before it begins at 0 again. */
const CLOCK_BEFORE_JUMP = 5400;

/** What a channel has sent in the past, as a transport stream that can be sought in unless its server is worse. */
export function archive(
  recording: Recording,
  { startMs, seconds: wantedSeconds }: PastTime,
  faults: ArchiveFaults = {},
): StreamSource {
  const isLost = (ms: number) => Math.floor(ms / MINUTE_MS) % 30 === faults.lostMinute;
  const lost = Array.from({ length: Math.ceil(wantedSeconds / 60) }, (_, minute) =>
    isLost(startMs + minute * MINUTE_MS),
  );
  const sentSeconds = wantedSeconds - 60 * lost.filter(Boolean).length;
  const seconds = Math.min(sentSeconds, faults.keptSeconds ?? sentSeconds);
  const clock = faults.heedsNoStart ? 0 : (startMs % DAY_MS) / 1000;
  return {
    prepare: recording,
    async answer(exchange) {
      if (lost[0]) return void exchange.response.writeHead(404).end();
      const loop = await recording();
      const { cutBytes = 0, missingBytes = 0, runsOn = 0 } = faults;
      const jump = faults.clockJumps ? loop.entryAt(seconds * BEFORE_JUMP) : Number.POSITIVE_INFINITY;
      const pace = faults.isSlow ? (loop.packets * PACKET_BYTES) / loop.seconds : Number.POSITIVE_INFINITY;

      function readPackets(from: number, to: number): Buffer {
        if (from < jump && jump < to) return Buffer.concat([readPackets(from, jump), readPackets(jump, to)]);
        const isBefore = faults.clockJumps && from < jump;
        const isBehind = faults.clockJumps && from >= jump;
        const shift = isBefore ? CLOCK_BEFORE_JUMP : isBehind ? -seconds * BEFORE_JUMP : 0;
        return loop.read(from, to, clock + shift);
      }
      function* readAll(from: number, to: number) {
        const last = Math.ceil(to / PACKET_BYTES);
        for (let first = Math.floor(from / PACKET_BYTES); first < last; first += PACKETS_AT_A_TIME) {
          const packets = readPackets(first, Math.min(last, first + PACKETS_AT_A_TIME));
          const start = first * PACKET_BYTES;
          yield packets.subarray(Math.max(0, from - start), to - start);
        }
      }
      async function* readSlowly(from: number, to: number) {
        const begin = exchange.airTime();
        for (let at = from; at < to; await wait(PACE_MS)) {
          const due = Math.min(to, from + Math.floor((exchange.airTime() - begin) * pace));
          yield* readAll(at, due);
          at = due;
        }
      }
      const bytes = (loop.entryAt(seconds) + runsOn) * PACKET_BYTES - 2 * cutBytes;
      const startOfFile = (byte: number) => {
        const minute = Math.floor(byte / (bytes / (seconds / 60)));
        const isFirst = minute === 0 || faults.sendsPartsFrom === 'the beginning';
        return isFirst ? 0 : loop.entryAt(60 * minute) * PACKET_BYTES;
      };
      const content: Content = {
        type: 'video/mp2t',
        bytes,
        breaksAt: bytes - missingBytes,
        namesLength: faults.sendsPartsFrom !== undefined,
        read(from, to) {
          const read = faults.isSlow ? readSlowly : readAll;
          const start = faults.sendsPartsFrom ? startOfFile(from) : from;
          return Readable.from(read(cutBytes + start, cutBytes + start + to - from), { objectMode: false });
        },
      };
      await (faults.sends ? sendWhole(exchange, content, faults.sends) : sendRange(exchange, content));
    },
  };
}

import { keepOnceDone } from './keepOnceDone';
import type { Recording } from './recording';
import { TransportLoop } from './TransportLoop';
import { PACKET_BYTES } from './transportPacket';

/** How long each one is sent at a time. */
export const TURN_SECONDS = 10;
/** Nothing is sent for a moment before the next one begins. */
const HOLE_SECONDS = 0.4;

/** Changes from one recording to the next, as channels do between a film and its advertising. */
export function alternate(recordings: readonly Recording[]): Recording {
  return keepOnceDone(async () => {
    const loops = await Promise.all(recordings.map((recording) => recording()));
    const [{ tables, seconds }] = loops as [TransportLoop];
    const turns = Array.from({ length: seconds / TURN_SECONDS }, (_, turn) => {
      const loop = loops[turn % loops.length]!;
      const end = (turn + 1) * TURN_SECONDS - HOLE_SECONDS;
      return loop.read(loop.entryAt(turn * TURN_SECONDS), loop.dueAt(end));
    });
    // A recording has a packet in front of its tables.
    const start = tables.subarray(0, PACKET_BYTES);
    return new TransportLoop(Buffer.concat([start, tables, ...turns]), seconds);
  });
}

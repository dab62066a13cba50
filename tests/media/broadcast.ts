import type { Recording } from './recording';
import { repeatWhileOpen } from './repeatWhileOpen';
import type { StreamExchange, StreamSource } from './StreamSource';
import type { TransportLoop } from './TransportLoop';
import { encrypt, PACKET_BYTES } from './transportPacket';

export interface BroadcastOptions {
  /** Fills the stream up with empty packets, as senders with a constant rate do. */
  bitsPerSecond?: number;
  /** Sends nothing of what has passed: the first picture that a player can begin with is still to come. */
  beginsAnywhere?: boolean;
  /** What goes wrong with each connection after `mishapSeconds`. */
  mishap?: 'breaks off' | 'ends' | 'stalls' | 'falls silent' | keyof typeof JUMP_SECONDS;
  mishapSeconds?: number;
  /** Three packets are lost on the way each time so many seconds have passed. */
  losesEverySeconds?: number;
  /** All but the tables, with a key that nobody has. */
  isEncrypted?: boolean;
}

const MISHAP_SECONDS = 8;
const STALL_SECONDS = 7;
const LOST_PACKETS = 3;
/** There is always a minute that has passed, so no time becomes negative. */
const JUMP_SECONDS = { 'clock jumps back': -60, 'clock jumps forward': 5000 } as const;

/** Sent at once, so that a player can begin at once. */
const HEAD_START_SECONDS = 5;
const TICK_MS = 40;
const EMPTY_PACKET = Buffer.alloc(PACKET_BYTES, 0xff);
EMPTY_PACKET.set([0x47, 0x1f, 0xff, 0x10]);

/** A transport stream that never ends, at the speed of the clock. */
export function broadcast(recording: Recording, options: BroadcastOptions = {}): StreamSource {
  return {
    prepare: recording,
    async answer(exchange) {
      const { request, response } = exchange;
      const loop = await recording();
      response.writeHead(200, { 'Content-Type': 'video/mp2t' });
      if (request.method === 'HEAD') response.end();
      else send(loop, exchange, options);
    },
  };
}

function send(
  loop: TransportLoop,
  { response, airTime }: StreamExchange,
  { bitsPerSecond = 0, beginsAnywhere, mishap, mishapSeconds = MISHAP_SECONDS, ...more }: BroadcastOptions,
): void {
  const start = airTime();
  const { losesEverySeconds = Number.POSITIVE_INFINITY, isEncrypted } = more;
  let losses = 0;
  let packet = beginsAnywhere ? loop.dueAt(start) : loop.entryAt(Math.max(0, start - HEAD_START_SECONDS));
  let bytes = 0;
  response.write(loop.tables);
  repeatWhileOpen(response, TICK_MS, () => {
    const passed = airTime() - start;
    const happening = passed < mishapSeconds ? undefined : mishap;
    if (happening === 'breaks off') return void response.destroy();
    if (happening === 'ends') return void response.end();
    if (happening === 'falls silent') return;
    if (happening === 'stalls' && passed < mishapSeconds + STALL_SECONDS) return;

    const due = loop.dueAt(start + passed);
    const pictures = loop.read(
      packet,
      due,
      happening && happening !== 'stalls' ? JUMP_SECONDS[happening] : 0,
    );
    if (isEncrypted) encrypt(pictures);
    packet = Math.max(packet, due);
    const wanted = ((HEAD_START_SECONDS + passed) * bitsPerSecond) / 8;
    const missing = Math.max(0, Math.floor((wanted - bytes - pictures.length) / PACKET_BYTES));
    const filling = Buffer.alloc(missing * PACKET_BYTES, EMPTY_PACKET);
    bytes += pictures.length + filling.length;
    const isLost =
      passed > (losses + 1) * losesEverySeconds && pictures.length > 2 * LOST_PACKETS * PACKET_BYTES;
    if (isLost) losses += 1;
    response.write(isLost ? pictures.subarray(LOST_PACKETS * PACKET_BYTES) : pictures);
    response.write(filling);
  });
}

import { once } from 'node:events';
import type { ServerResponse } from 'node:http';
import { LIVE_FROM } from '../../../src/native/media/liveFrom';
import { mediaHeaders } from '../sendAnswer';
import { OneSound } from './OneSound';
import { SteadyClock } from './SteadyClock';
import type { TransportReader } from './TransportReader';

/** Sends a live stream with one of its sounds, from where the last player was. */
export async function sendOneSound(
  stream: TransportReader,
  { from, audio }: { from: number; audio: number },
  response: ServerResponse,
  signal: AbortSignal,
): Promise<void> {
  const reading = await stream.read(from, signal);
  const sound = new OneSound(audio);
  const clock = new SteadyClock({ startsAt: reading.from });
  response.writeHead(200, { ...mediaHeaders('ts'), [LIVE_FROM]: reading.from });
  for await (const packets of reading.packets) {
    signal.throwIfAborted();
    if (!response.write(clock.adjust(sound.pass(packets)))) await once(response, 'drain', { signal });
  }
  response.end();
}

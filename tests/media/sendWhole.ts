import { pipeline } from 'node:stream/promises';
import type { StreamExchange } from './StreamSource';
import { type Content, slowly } from './sendRange';

/** Of a server that sends from one end to the other, whatever part is asked for; perhaps without telling the length. */
export type SentWhole = 'the whole' | 'the whole without a length';

export async function sendWhole(
  { request, response }: StreamExchange,
  { type, bytes, read, bytesPerSecond }: Content,
  sends: SentWhole,
): Promise<void> {
  response.writeHead(200, {
    'Content-Type': type,
    ...(sends === 'the whole' && { 'Content-Length': bytes }),
  });
  if (request.method === 'HEAD') response.end();
  // The reader may have had enough.
  else await pipeline(slowly(read(0, bytes), bytesPerSecond), response).catch(() => {});
}

import type { ServerResponse } from 'node:http';
import type { RelayedSource } from '../RelayedSource';
import { mediaHeaders } from '../sendAnswer';
import { openRecording } from '../transport/openRecording';
import { openFile, openTransport } from './openFile';
import { type RepackageOptions, repackageFile } from './repackageFile';
import { SequentialReader } from './SequentialReader';

/** Sends what the source holds from a place in its middle on, or with another audio track. */
export async function sendRepackaged(
  source: RelayedSource,
  options: RepackageOptions,
  response: ServerResponse,
  signal: AbortSignal,
): Promise<void> {
  const { form, duration } = source.media;
  const ask = (range: string) => source.ask(source.url, { range, signal });
  if (form === 'transport-stream') {
    const { pieces, startsAt } = await openRecording(options.from, duration, ask);
    const input = await openTransport(pieces);
    response.writeHead(200, mediaHeaders('mp4'));
    await repackageFile(input, response, { ...options, startsAt }).finally(() => input.dispose());
    return;
  }
  const first = await ask('bytes=0-');
  const reader = new SequentialReader(ask, first);
  const read = (from: number, to: number) => reader.read(from, to);
  const input = await openFile({ size: first.facts.size ?? 0, read, isReadAhead: true });
  try {
    response.writeHead(200, mediaHeaders('mp4'));
    await repackageFile(input, response, options);
  } finally {
    input.dispose();
    reader.close();
  }
}

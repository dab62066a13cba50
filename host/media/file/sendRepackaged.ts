/*
 * Answers a request with a source repackaged as MP4. Transport streams are cut to the place before
 * they are opened, while files are opened whole and the repackaging looks for the place itself.
 * Either way the input is disposed of at the end, even after a failure.
 */
import type { ServerResponse } from 'node:http';
import type { RelayedSource } from '../RelayedSource';
import { mediaHeaders } from '../sendAnswer';
import { CLOCK } from '../transport/readTime';
import { STEADY_START } from '../transport/SteadyClock';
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
  if (source.transport) {
    // It begins with a whole picture near the place.
    const { packets } = await source.transport.read(options.from, signal);
    const input = await openTransport(packets);
    // The packets already begin at the place, so nothing more is skipped; the origin is what their
    // clock shows there.
    const wish = { audio: options.audio, from: 0, origin: STEADY_START / CLOCK };
    response.writeHead(200, mediaHeaders('mp4'));
    await repackageFile(input, response, wish).finally(() => input.dispose());
    return;
  }
  const ask = (range: string) => source.questions.ask(source.url, { range, signal });
  // One answer serves twice: it tells the size of the file and is the first that the reader draws
  // on.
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

import type { ServerResponse } from 'node:http';
import type { RelayedSource } from '../RelayedSource';
import { mediaHeaders } from '../sendAnswer';
import { loadMediabunny, openFile } from './openFile';
import { type RepackageOptions, repackageFile } from './repackageFile';
import { SequentialReader } from './SequentialReader';

/** Sends what the source holds from a place in its middle on, or with another audio track. */
export async function sendRepackaged(
  source: RelayedSource,
  options: RepackageOptions,
  response: ServerResponse,
  signal: AbortSignal,
): Promise<void> {
  const first = await source.ask(source.url, { range: 'bytes=0-', signal });
  const reader = new SequentialReader((range) => source.ask(source.url, { range, signal }), first);
  const { MPEG_TS } = await loadMediabunny();
  const formats = source.media.form === 'transport-stream' ? [MPEG_TS] : undefined;
  const read = (from: number, to: number) => reader.read(from, to);
  const input = await openFile({ size: first.facts.size ?? 0, read, isReadAhead: true }, formats);
  try {
    response.writeHead(200, mediaHeaders('mp4'));
    await repackageFile(input, response, options);
  } finally {
    input.dispose();
    reader.close();
  }
}

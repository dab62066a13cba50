import type { ServerResponse } from 'node:http';
import type { Input } from 'mediabunny';
import type { ProviderAnswer } from '../ProviderAnswer';
import type { RelayedSource } from '../RelayedSource';
import { mediaHeaders } from '../sendAnswer';
import { openRecording } from '../transport/openRecording';
import { openFile, openTransport } from './openFile';
import { type RepackageOptions, repackageFile } from './repackageFile';
import { SequentialReader } from './SequentialReader';

const PIECE_BYTES = 256 * 1024;

/** Sends what the source holds from a place in its middle on, or with another audio track. */
export async function sendRepackaged(
  source: RelayedSource,
  options: RepackageOptions,
  response: ServerResponse,
  signal: AbortSignal,
): Promise<void> {
  const { form, duration } = source.media;
  const ask = (range: string) => source.ask(source.url, { range, signal });
  const isTransport = form === 'transport-stream';
  const { answer, startsAt } = isTransport
    ? await openRecording(options.from, duration, ask)
    : { answer: await ask('bytes=0-'), startsAt: 0 };
  const reader = new SequentialReader(ask, answer);
  const input = await (isTransport ? openTransport(readOn(reader, answer)) : openWhole(reader, answer));
  try {
    response.writeHead(200, mediaHeaders('mp4'));
    await repackageFile(input, response, { ...options, startsAt });
  } finally {
    input.dispose();
    reader.close();
  }
}

function openWhole(reader: SequentialReader, { facts }: ProviderAnswer): Promise<Input> {
  return openFile({ size: facts.size ?? 0, read: (from, to) => reader.read(from, to), isReadAhead: true });
}

async function* readOn(reader: SequentialReader, { facts }: ProviderAnswer): AsyncGenerator<Buffer> {
  const { offset, size } = facts;
  for (let at = offset; at < (size ?? 0); at += PIECE_BYTES)
    yield await reader.read(at, Math.min(at + PIECE_BYTES, size ?? 0));
}

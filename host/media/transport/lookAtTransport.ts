import { setTimeout as wait } from 'node:timers/promises';
import { START_BYTES } from '../file/FileEnds';
import { MediaError } from '../MediaError';
import type { MediaAccess, MediaFacts } from '../MediaFacts';
import type { ProviderAnswer } from '../ProviderAnswer';
import { readDuration } from './readDuration';
import { TransportProbe } from './TransportProbe';

const MOST_BYTES = 1_500_000;
/** How long the picture of a stream with known tracks may keep everybody waiting for its description. */
const PATIENCE_MS = 400;
const TAIL_BYTES = 512 * 1024;
/** Some servers name a length for streams that never end. */
const LONGEST = 2 ** 40;

export async function findTracks(answer: ProviderAnswer): Promise<TransportProbe> {
  const probe = new TransportProbe();
  let bytes = 0;
  let patience: Promise<unknown> | undefined;
  for await (const piece of answer.arrivals(() => patience)) {
    bytes += piece.length;
    if (probe.push(piece) || bytes > MOST_BYTES) break;
    if (probe.hasTracks) patience ??= wait(PATIENCE_MS, undefined, { ref: false });
  }
  return probe;
}

export async function lookAtTransport(
  url: URL,
  answer: ProviderAnswer,
  access: MediaAccess,
): Promise<MediaFacts> {
  const { tracks } = await findTracks(answer);
  if (tracks.videoTracks.length + tracks.audioTracks.length === 0) throw new MediaError('noMedia');
  const facts = { ...tracks, form: 'transport-stream', ending: 'ts', isLive: true, duration: 0 } as const;
  const { size, takesRanges } = answer.facts;
  if (!size || size > LONGEST || !takesRanges) return facts;

  // Its length is written nowhere: the last picture tells. Many accounts allow one connection at a time.
  const start = await answer.look(START_BYTES);
  answer.close();
  const tail = await access.ask(url, `bytes=${Math.max(0, size - TAIL_BYTES)}-`);
  const duration = readDuration(start, await tail.look(TAIL_BYTES));
  tail.close();
  return { ...facts, isLive: duration === 0, duration };
}

import { createHash } from 'node:crypto';
import { setTimeout as wait } from 'node:timers/promises';
import { START_BYTES } from '../file/FileEnds';
import { MediaError } from '../MediaError';
import type { MediaAccess, MediaFacts } from '../MediaFacts';
import type { ProviderAnswer } from '../ProviderAnswer';
import { RecordingScale } from './RecordingScale';
import { TransportProbe } from './TransportProbe';

const MOST_BYTES = 1_500_000;
/** How long the picture of a stream with known tracks may keep everybody waiting for its description. */
const PATIENCE_MS = 400;
/** Enough for the time and some of the first picture. */
const FINGERPRINT_BYTES = 16 * 1024;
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

async function fingerprint(answer: ProviderAnswer): Promise<string> {
  const start = await answer.look(FINGERPRINT_BYTES);
  return createHash('sha256').update(start.subarray(0, FINGERPRINT_BYTES)).digest('base64');
}

/** @param known the seconds of a recording, as far as the app knows them; live television has none */
export async function lookAtTransport(
  url: URL,
  answer: ProviderAnswer,
  access: MediaAccess,
  known?: number,
): Promise<MediaFacts> {
  const { tracks, isEncrypted } = await findTracks(answer);
  if (isEncrypted) throw new MediaError('encrypted');
  const { status, size, takesRanges } = answer.facts;
  if (tracks.videoTracks.length + tracks.audioTracks.length === 0) throw new MediaError('noMedia');
  const facts = { ...tracks, form: 'transport-stream', ending: 'ts' } as const;
  const endless: MediaFacts =
    known === undefined
      ? { ...facts, isLive: true, duration: 0 }
      : {
          ...facts,
          isLive: false,
          comesOnce: size && size < LONGEST ? 'whole' : true,
          duration: known,
          beginning: await fingerprint(answer),
        };
  if (!size || size > LONGEST || !takesRanges) return endless;

  const recorded = { ...facts, isLive: false };
  const isPart = status === 206;
  if (known && isPart) {
    const scale = new RecordingScale(size, known, await answer.look(0));
    return { ...recorded, duration: known, scale };
  }
  // Many accounts allow one connection at a time.
  const start = await answer.look(START_BYTES, wait(PATIENCE_MS, undefined, { ref: false }));
  answer.close();
  const scale = new RecordingScale(size, known ?? 0, start);
  const canBeSought = await scale.measure((range) => access.ask(url, range));
  return canBeSought && scale.duration > 0 ? { ...recorded, duration: scale.duration, scale } : endless;
}

import type { Writable } from 'node:stream';
import type { EncodedPacket, EncodedPacketSink, Input, InputTrack } from 'mediabunny';
import { MediaError } from '../MediaError';
import { loadMediabunny } from './openFile';
import { SoundGrid } from './SoundGrid';

export interface RepackageOptions {
  /** Seconds from the start of the item. */
  from: number;
  /** Which of its audio tracks; without it the one that players choose. */
  audio?: number;
  /** What its clock shows at its start, in seconds. */
  origin?: number;
}

interface Lane {
  packets: AsyncGenerator<EncodedPacket>;
  next: EncodedPacket | null;
  add(packet: EncodedPacket): Promise<void>;
}

/** Writes a file anew as fragmented MP4, from a place in its middle on and with one audio track. Nothing is encoded. */
export async function repackageFile(
  input: Input,
  target: Writable,
  { from, audio, origin = 0 }: RepackageOptions,
): Promise<void> {
  const library = await loadMediabunny();
  const { AppendOnlyStreamTarget, EncodedAudioPacketSource, EncodedPacketSink, EncodedVideoPacketSource } =
    library;
  const format = new library.Mp4OutputFormat({ fastStart: 'fragmented', minimumFragmentDuration: 0.4 });
  const output = new library.Output({ format, target: new AppendOnlyStreamTarget(writeTo(target)) });

  const picture = (await input.getVideoTracks())[0];
  const sound =
    audio === undefined ? await input.getPrimaryAudioTrack() : (await input.getAudioTracks())[audio];

  const lanes: Lane[] = [];
  let start = origin + from;
  async function openLane(track: InputTrack, add: Lane['add'], isPicture: boolean): Promise<void> {
    const sink = new EncodedPacketSink(track);
    const first = await firstPacket(sink, start, isPicture);
    if (first && isPicture) start = first.timestamp;
    const packets = sink.packets(first ?? undefined);
    lanes.push({ packets, next: (await packets.next()).value ?? null, add });
  }

  const pictureCodec = await picture?.getCodec();
  if (picture && pictureCodec) {
    const source = new EncodedVideoPacketSource(pictureCodec);
    output.addVideoTrack(source, { rotation: await picture.getRotation() });
    const decoderConfig = (await picture.getDecoderConfig()) ?? undefined;
    await openLane(picture, (packet) => source.add(packet, { decoderConfig }), true);
  }
  const soundCodec = await sound?.getCodec();
  if (sound && soundCodec) {
    const source = new EncodedAudioPacketSource(soundCodec);
    output.addAudioTrack(source);
    const decoderConfig = (await sound.getDecoderConfig()) ?? undefined;
    const grid = new SoundGrid(await sound.getSampleRate());
    await openLane(sound, (packet) => source.add(grid.place(packet), { decoderConfig }), false);
  }
  if (lanes.length === 0) throw new MediaError('noMedia');

  await output.start();
  for (;;) {
    const lane = lanes.reduce((first, each) => (timeOf(each) < timeOf(first) ? each : first));
    if (!lane.next) break;
    await lane.add(lane.next.clone({ timestamp: lane.next.timestamp - origin }));
    lane.next = (await lane.packets.next()).value ?? null;
  }
  await output.finalize();
}

const timeOf = ({ next }: Lane) => next?.timestamp ?? Infinity;

/**
 * Decoding can begin at key frames alone, sound anywhere. Of a recording that is read from its middle on, the first one
 * may come behind the place.
 */
async function firstPacket(
  sink: EncodedPacketSink,
  at: number,
  isPicture: boolean,
): Promise<EncodedPacket | null> {
  return isPicture ? ((await sink.getKeyPacket(at)) ?? sink.getFirstKeyPacket()) : sink.getPacket(at);
}

/** The library waits as long as the reader does. */
function writeTo(target: Writable): WritableStream<Uint8Array> {
  return new WritableStream({
    async write(piece) {
      if (target.destroyed) throw new Error('Nobody reads any more');
      if (target.write(piece)) return;
      await new Promise<void>((resolve) => {
        const goOn = () => {
          target.off('drain', goOn).off('close', goOn);
          resolve();
        };
        target.on('drain', goOn).on('close', goOn);
      });
    },
    close: () => void target.end(),
  });
}

import type { Input, InputAudioTrack, InputTrack, InputVideoTrack } from 'mediabunny';
import type { RelayedTrack, RelayedVideoTrack } from '../../../src/native/mediaRelay';
import type { Tracks } from '../Tracks';
import { readH264 } from '../transport/readPictureFacts';

/** Where the library knows no name of a codec, the file has one of its own. */
const FILE_CODECS: Record<string, string> = {
  'A_MPEG/L2': 'mp2',
  V_MPEG1: 'mpeg1video',
  V_MPEG2: 'mpeg2video',
  'V_MPEG4/ISO/ASP': 'mpeg4',
  mp4v: 'mpeg4',
  'vc-1': 'vc1',
};

/** The library gives the words of MP4 files. */
const PLAIN_NAMES = new Set(['dts', 'truehd']);

/** Of the description that stands in a file. */
const SEQUENCE_AT = 8;

export async function readFileTracks(input: Input): Promise<Tracks> {
  const [pictures, sounds] = [await input.getVideoTracks(), await input.getAudioTracks()];
  return {
    videoTracks: await Promise.all(pictures.map(describePicture)),
    audioTracks: await Promise.all(sounds.map(describe)),
    subtitleTracks: [],
  };
}

async function describe(track: InputTrack, number: number): Promise<RelayedTrack> {
  const [language, title, { default: isDefault }] = [
    await track.getLanguageCode(),
    await track.getName(),
    await track.getDisposition(),
  ];
  return {
    number,
    codec: await codecOf(track as InputAudioTrack | InputVideoTrack),
    ...(language !== 'und' && { language }),
    ...(title && { title }),
    ...(isDefault && { isDefault }),
  };
}

async function describePicture(track: InputVideoTrack, number: number): Promise<RelayedVideoTrack> {
  const size = await Promise.all([track.getDisplayWidth(), track.getDisplayHeight()]).catch(() => []);
  const [width, height] = size;
  const isInterlaced = await hasTwoFields(track).catch(() => undefined);
  return {
    ...(await describe(track, number)),
    ...(width && height && { width, height }),
    ...(isInterlaced !== undefined && { isInterlaced }),
  };
}

/** Of H.264, whose description stands in the file with its length in front. */
async function hasTwoFields(track: InputVideoTrack): Promise<boolean | undefined> {
  if ((await track.getCodec()) !== 'avc') return undefined;
  const { description } = (await track.getDecoderConfig()) ?? {};
  if (!description) return undefined;
  const bytes = ArrayBuffer.isView(description)
    ? Buffer.from(description.buffer, description.byteOffset, description.byteLength)
    : Buffer.from(description);
  return readH264(bytes.subarray(SEQUENCE_AT + 1, SEQUENCE_AT + bytes.readUInt16BE(SEQUENCE_AT - 2)))
    .isInterlaced;
}

async function codecOf(track: InputAudioTrack | InputVideoTrack): Promise<string> {
  const codec = await track.getCodec();
  if (codec && PLAIN_NAMES.has(codec)) return codec;
  // What describes the codec may be damaged; its kind is still known.
  const full = codec && (await track.getCodecParameterString().catch(() => codec));
  if (full) return full;
  const own = await track.getInternalCodecId();
  return typeof own === 'string' ? (FILE_CODECS[own] ?? own.toLowerCase()) : '';
}

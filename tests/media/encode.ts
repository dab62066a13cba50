import { drawPicture, type Picture } from './drawPicture';
import type { Recipe } from './mediaFile';

const STATION_H264 = [
  ...['libx264', '-preset', 'ultrafast', '-bf', '2', '-crf', '24', '-g', '50'],
  ...['-x264-params', 'open-gop=1:b-pyramid=normal:ref=4'],
] as const;

const VIDEO = {
  h264: ['libx264', '-preset', 'ultrafast', '-bf', '2', '-crf', '24', '-g', '50'],
  hevc: [
    'libx265',
    '-preset',
    'ultrafast',
    '-x265-params',
    'log-level=error:keyint=50:open-gop=0:frame-threads=4',
  ],
  // Two fields a frame, the upper one first.
  'h264 interlaced': [
    ...['libx264', '-preset', 'ultrafast', '-bf', '2', '-crf', '24', '-g', '50'],
    ...['-flags', '+ilme+ildct'],
  ],
  mpeg2: ['mpeg2video', '-q:v', '5', '-g', '25', '-flags', '+ilme+ildct', '-top', '1', '-aspect', '4:3'],
  // As stations send it: pictures name others from before the last key picture.
  'h264 of a station': [...STATION_H264],
  'h264 interlaced, of a station': [...STATION_H264, '-flags', '+ilme+ildct'],
  msmpeg4: ['msmpeg4', '-q:v', '5', '-g', '50'],
} as const;

const SOUND = {
  aac: ['aac', '64k', '-aac_coder', 'fast'],
  mp2: ['mp2', '96k'],
  mp3: ['libmp3lame', '96k'],
  ac3: ['ac3', '192k'],
  eac3: ['eac3', '128k'],
  dts: ['dca', '768k', '-strict', '-2'],
  truehd: ['truehd', '0', '-strict', '-2'],
  wma: ['wmav2', '128k'],
} as const;

export interface SoundTrack {
  codec: keyof typeof SOUND;
  sampleRate?: 32_000 | 48_000;
  channels?: 1 | 2 | 6;
  /** In hertz, where it is not that of the track's place in the file. */
  tone?: number;
  /** Marks the beginning of each second, when the picture changes. */
  beeps?: boolean;
}

export interface Encoding {
  seconds: number;
  picture?: Picture & { codec: keyof typeof VIDEO; aspect?: '4:3' | '16:9' };
  sounds?: readonly SoundTrack[];
  /** Further files, and the arguments that open them. They are counted after the sounds. */
  inputs?: Recipe['inputs'];
  inputArguments?: readonly string[];
  outputArguments?: readonly string[];
  output: string;
}

/** The hertz of each audio track's tone, by which tests tell the tracks apart. */
export const TRACK_TONES = [440, 550, 660] as const;

/** How much higher beeps are. */
export const BEEP_FACTOR = 10;

/** How many inputs of ffmpeg a drawn picture takes. */
export const PICTURE_INPUTS = 3;

/** Of a station, nobody sees the first group of pictures: it is cut off, and all others need some of the one before. */
export const STATION_LEAD_SECONDS = 2;
const CUT_FIRST_GROUP = ['-bsf:v', String.raw`noise=drop=eq(st(0\,ld(0)+key)\,1)`];

export const isOfStation = (picture: Encoding['picture']) => picture?.codec.endsWith('of a station') === true;

/** How to make a file with a drawn picture, with tones, or with both. */
export function encode({ seconds, picture, sounds = [], output, ...more }: Encoding): Recipe {
  const isInterlaced = picture?.codec === 'mpeg2' || picture?.codec.startsWith('h264 interlaced');
  const lead = isOfStation(picture) ? STATION_LEAD_SECONDS : 0;
  const drawn = picture && drawPicture(picture, seconds, isInterlaced ? 50 : 25);
  return {
    inputs: { ...drawn?.inputs, ...more.inputs },
    arguments: [
      ...(drawn?.arguments ?? []),
      ...sounds.flatMap(({ sampleRate = 48_000, tone, beeps }, track) => [
        ...(lead ? ['-itsoffset', `${lead}`] : []),
        ...['-f', 'lavfi', '-i'],
        `sine=frequency=${tone ?? TRACK_TONES[track]}:sample_rate=${sampleRate}:duration=${seconds}` +
          (beeps ? `:beep_factor=${BEEP_FACTOR}` : ''),
      ]),
      ...(more.inputArguments ?? []),
      ...(picture
        ? [
            ...[
              '-filter_complex',
              `${drawn?.filter};[picture]${lead ? `tpad=start_duration=${lead},` : ''}${isInterlaced ? 'interlace' : 'null'}[video]`,
            ],
            ...['-map', '[video]', '-c:v', ...VIDEO[picture.codec]],
            ...(picture.aspect ? ['-aspect', picture.aspect] : []),
            ...(lead ? CUT_FIRST_GROUP : []),
          ]
        : []),
      ...sounds.flatMap(({ codec, channels = 2 }, track) => {
        const [encoder, bitrate, ...options] = SOUND[codec];
        return [
          ...['-map', `${(picture ? PICTURE_INPUTS : 0) + track}`, `-c:a:${track}`, encoder],
          ...[`-b:a:${track}`, bitrate, `-ac:a:${track}`, `${channels}`, ...options],
        ];
      }),
      ...(lead && !more.outputArguments
        ? ['-output_ts_offset', `${-lead}`, '-avoid_negative_ts', 'make_non_negative']
        : []),
      ...(more.outputArguments ?? (output.endsWith('.mp4') ? ['-movflags', '+faststart'] : [])),
      output,
    ],
    output,
  };
}

import {
  type ConversionWish,
  type ConvertedItem,
  EARLY_SECONDS,
  type PictureTrack,
  type SubtitleTrack,
  soundOf,
} from '../../../src/native/playerKit/ConvertedItem';
import { isLarge, type PictureWork, SCREEN, workOn } from '../../../src/native/playerKit/pictureWork';
import type { GraphicsEncoder } from './graphicsEncoders';

/** Where the converter writes texts: the pictures and sounds have its usual output. */
export const TEXT_OUTPUT = 3;
/** Standard input, for streams that come from one connection. */
export const PIPED = 'pipe:0';

/** No format that leads elsewhere is among them but HLS, and what that leads to is asked of the relay. */
const FORMATS =
  'mpegts,mpeg,matroska,webm,mov,mp4,hls,webvtt,asf,avi,flv,aac,mp3,ac3,eac3,dts,truehd,ogg,flac,wav';

/**
 * Microseconds of the stream in which the converter looks for tracks: without a limit, five seconds. Where a table names some
 * that never come, a channel begins later by all of them. The first piece of a film may begin with a second of sound.
 */
const LOOK = { usual: '500000', filmInPieces: '1500000' };

/** Windows Media files name no rate, and would come out with as many pictures as their clock has ticks: 1000 a second. */
const COUNTING_PICTURES = ['-fpsprobesize', '20'];

export const inputRules = (address: string, isLive: boolean): string[] => [
  ...['-protocol_whitelist', address === PIPED ? 'pipe' : 'http,tcp,crypto'],
  ...['-format_whitelist', FORMATS],
  ...['-analyzeduration', !isLive && address.endsWith('.m3u8') ? LOOK.filmInPieces : LOOK.usual],
  ...['-probesize', '3000000', '-fpsprobesize', '0'],
];

/** Providers drop the connection of a film that was paused, and others whenever they like. */
const RECONNECTING = ['-reconnect', '1', '-reconnect_delay_max', '1'];

/** From here on all are 16:9. */
const LEAST_WIDE_PICTURE = 1280;

const even = (length: string) => `'2*trunc(${length}/2)'`;
const ofWide = (length: string, other: string) =>
  even(`if(gte(iw,${LEAST_WIDE_PICTURE}),${length},${other})`);
/** For any picture that may come: narrow ones are small already. */
const HALF_SIZE = `scale=w=${ofWide('min(960,540*iw/ih)', 'iw')}:h=${ofWide('min(540,960*ih/iw)', 'ih')}`;

/** The converter's arguments that turn an item into fragmented MP4, from the wished place on. */
export function planConversion(
  item: ConvertedItem,
  wish: ConversionWish,
  address: string,
  encoder: GraphicsEncoder | null,
): string[] {
  const { picture } = item;
  // What is piped begins at its place already.
  const isPiped = item.isLive || address === PIPED;
  const subtitles = subtitlesOf(item, wish);
  const drawn = subtitles?.isPicture ? subtitles : undefined;
  const work = workOnPicture(item, wish);
  const encodes = work !== 'copied';
  // The sound of a place lies before it when it is to come later.
  const from = isPiped ? 0 : Math.max(0, wish.from - Math.max(0, wish.soundDelay) / 1000);
  return [
    ...['-hide_banner', '-nostdin', '-nostats', '-loglevel', 'info'],
    ...inputRules(address, item.isLive),
    ...(encodes && item.container === 'asf' ? COUNTING_PICTURES : []),
    ...(picture && encodes ? threadsFor(picture) : []),
    ...(encodes && encoder ? ['-hwaccel', 'auto', ...encoder.device] : []),
    ...(address === PIPED && item.container === 'mpeg-ts' ? ['-f', 'mpegts'] : []),
    // Without their own clock, live streams go on when it jumps.
    ...(isPiped ? ['-i', address] : [...RECONNECTING, ...openAt(item, from, address)]),
    ...(picture ? planPicture(picture, drawn, wish, work, encoder, planTimes(item, from)) : []),
    ...planSound(item, wish, from),
    ...['-map_metadata', '-1', '-map_chapters', '-1'],
    // Live streams begin where the page wants to go on.
    ...[
      '-output_ts_offset',
      `${EARLY_SECONDS + (isPiped ? wish.from : 0)}`,
      '-avoid_negative_ts',
      'disabled',
    ],
    ...['-frag_duration', '100000', '-flush_packets', '1'],
    ...['-movflags', 'empty_moov+default_base_moof+frag_keyframe+delay_moov+frag_discont'],
    ...['-f', 'mp4', 'pipe:1'],
    ...(subtitles && !drawn
      ? [
          ...['-map', `0:s:${subtitles.number}`, '-c:s', 'webvtt'],
          ...['-flush_packets', '1', '-f', 'webvtt', `pipe:${TEXT_OUTPUT}`],
        ]
      : []),
  ];
}

const isHls = ({ container }: ConvertedItem) => container === 'hls';

/** The converter finds no place in pieces of MP4: the relay gives it a playlist that begins with the right one. */
function openAt(item: ConvertedItem, from: number, address: string): string[] {
  if (isHls(item) && from > 0)
    return ['-itsoffset', `${-(item.start ?? 0)}`, '-copyts', '-i', `${address}?from=${from}`];
  return [
    ...(from > 0 ? ['-ss', from.toFixed(3)] : []),
    // Otherwise each track of the file is sought by itself, with a connection for each.
    ...(address.endsWith('.mp4') ? ['-seek_streams_individually', '0'] : []),
    ...['-copyts', '-start_at_zero', '-i', address],
  ];
}

/** Which pictures are encoded, and when each is shown. */
function planTimes(item: ConvertedItem, from: number): string[] {
  // What lies in that piece before the place is not needed.
  if (isHls(item) && from > 0) return [`trim=start=${from}`];
  // Where the converter itself fills a hole, the picture behind it becomes no key frame.
  return item.isLive ? ['fps=source_fps'] : [];
}

/** Subtitles that are pictures take one that is made anew. */
function workOnPicture(item: ConvertedItem, wish: ConversionWish): PictureWork {
  const isDrawnOn = subtitlesOf(item, wish)?.isPicture === true;
  return item.picture ? workOn(item.picture, isDrawnOn ? { ...wish, encodes: true } : wish) : 'copied';
}

/** The hardware tells of no new shape, and small live pictures change theirs many times a day. */
export function isForHardware(item: ConvertedItem, wish: ConversionWish): boolean {
  const mayChange = item.isLive && (item.picture?.width ?? 0) < LEAST_WIDE_PICTURE;
  return wish.usesGraphicsHardware && workOnPicture(item, wish) !== 'copied' && !mayChange;
}

const subtitlesOf = ({ subtitles }: ConvertedItem, wish: ConversionWish): SubtitleTrack | undefined =>
  subtitles.find(({ number, isBeside }) => number === wish.subtitles && !isBeside);

function planPicture(
  picture: PictureTrack,
  drawn: SubtitleTrack | undefined,
  wish: ConversionWish,
  work: PictureWork,
  encoder: GraphicsEncoder | null,
  firstSteps: string[],
): string[] {
  const source = `0:v:${picture.number}`;
  if (work === 'copied') return ['-map', source, '-c:v', 'copy'];
  const steps = [
    ...firstSteps,
    // Deinterlaced to a picture for each field: what moves is as smooth as on a television.
    ...(mayBeInterlaced(picture)
      ? [`bwdif=mode=${work === 'small' ? 'send_frame' : 'send_field'}:deint=interlaced`]
      : []),
    ...(work === 'small' ? [HALF_SIZE] : fitToScreen(picture, wish.enlarges)),
    encoder?.upload ?? 'format=yuv420p',
  ].join(',');
  return [
    ...(drawn
      ? ['-filter_complex', `${drawSubtitles(source, picture, drawn)},${steps}[picture]`, '-map', '[picture]']
      : ['-map', source, '-vf', steps]),
    ...(encoder?.arguments ?? [
      '-c:v',
      'libx264',
      ...threadsFor(picture),
      '-preset',
      'ultrafast',
      '-crf',
      '20',
      // Tells each new shape of the picture, and keeps none back for a look ahead that this preset has no use for.
      '-x264-params',
      'repeat-headers=1:sync-lookahead=0',
    ]),
    // A new shape begins with a key frame, in the source as well.
    ...['-maxrate', '20M', '-bufsize', '20M', '-g', '50', '-force_key_frames', 'source'],
  ];
}

function drawSubtitles(
  source: string,
  { width, height }: PictureTrack,
  { number, codec }: SubtitleTrack,
): string {
  const subtitles = `[0:s:${number}]`;
  if (!width || !height) return `[${source}]${subtitles}overlay`;
  // Those of discs are made for a whole screen, whose lower bar the film has lost.
  const size = codec === 'hdmv_pgs_subtitle' ? `${width}:-1` : `${width}:${height}`;
  return `${subtitles}scale=${size}[subtitles];[${source}][subtitles]overlay=0:H-h`;
}

/**
 * For the decoder, and as many for the encoder. Each further one keeps another picture back, so that the first would
 * come later; only large pictures need more.
 */
const threadsFor = (picture: PictureTrack) => ['-threads', isLarge(picture) ? '4' : '2'];

/** Only frames that say so are changed then. */
const mayBeInterlaced = ({ codec, isInterlaced }: PictureTrack) =>
  isInterlaced ?? ['mpeg2video', 'vc1'].includes(codec);

function fitToScreen(picture: PictureTrack, enlarges: boolean): string[] {
  const { width = 0, height = 0 } = picture;
  const isLarger = isLarge(picture);
  const fits = isLarger || (enlarges && width < SCREEN.width && height < SCREEN.height);
  if (!fits && width % 2 === 0 && height % 2 === 0) return [];
  const size = [
    `w=${even(fits ? `min(${SCREEN.width},${SCREEN.height}*iw/ih)` : 'iw')}`,
    `h=${even(fits ? `min(${SCREEN.height},${SCREEN.width}*ih/iw)` : 'ih')}`,
  ].join(':');
  return [`scale=${size}${isLarger ? '' : ':flags=lanczos'}`];
}

function planSound(item: ConvertedItem, wish: ConversionWish, from: number): string[] {
  const sound = soundOf(item, wish);
  if (!sound) return [];
  const delay = wish.soundDelay / 1000;
  const steps = [
    ...(delay === 0 ? [] : [`asetpts=PTS+${delay}/TB`]),
    // The page waits for sound where there is a picture: silence fills what comes before the first.
    `aresample=async=1000${from === 0 ? ':first_pts=0' : ''}`,
  ];
  return ['-map', `0:a:${sound.number}`, '-af', steps.join(','), '-c:a', 'aac', '-b:a', '192k', '-ac', '2'];
}

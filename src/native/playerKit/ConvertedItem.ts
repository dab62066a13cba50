import type { ComesOnce } from '../mediaRelay';
import type { PictureWish } from './pictureWork';

/** By so much converted media is late, so that the sound that begins a little before its time has one above zero. */
export const EARLY_SECONDS = 10;

export interface PictureTrack {
  /** Counts from 0 among the tracks of its kind, as do those below. */
  number: number;
  /** By the converter's names: "h264", "hevc", "ac3", "subrip". */
  codec: string;
  width?: number;
  height?: number;
  frameRate?: number;
  /** Undefined where only decoding would tell. */
  isInterlaced?: boolean;
  pixelFormat?: string;
  profile?: string;
  dynamicRange?: 'hdr10' | 'hlg';
}

export interface SoundTrack {
  number: number;
  codec: string;
  language?: string;
  title?: string;
  isDefault?: boolean;
  channels?: number;
  sampleRate?: number;
}

export interface SubtitleTrack {
  number: number;
  codec: string;
  language?: string;
  title?: string;
  isDefault?: boolean;
  /** Drawn into the picture by the converter; the others come as texts. */
  isPicture: boolean;
  /** The pictures lie in pieces, and the texts beside them. */
  isBeside?: boolean;
}

/** What the converter has found in a source. */
export interface ConvertedItem {
  isLive: boolean;
  /** Of a recording: no other place can be asked for. */
  comesOnce?: ComesOnce;
  /** As in `RelayedMedia`. */
  beginning?: string;
  /** Seconds; 0 while unknown or live. */
  duration: number;
  /** What its own clock shows at its beginning, in seconds. */
  start?: number;
  bitrate?: number;
  container?: string;
  picture: PictureTrack | null;
  sounds: SoundTrack[];
  subtitles: SubtitleTrack[];
  /** Seconds at which they begin, in order. */
  chapters: number[];
}

/** What the page wants converted. Whatever changes in it begins a new conversion. */
export interface ConversionWish extends PictureWish {
  /** Seconds from the start of the item. */
  from: number;
  /** The number of the track; undefined for what the source marks as its own choice. */
  sound?: number;
  /** Undefined for none. */
  subtitles?: number;
  /** Milliseconds by which the sound comes later. */
  soundDelay: number;
  usesGraphicsHardware: boolean;
  /** Small pictures are enlarged with a better filter than the browser's. */
  enlarges: boolean;
}

export interface Cue {
  /** Seconds from the start of the item. */
  start: number;
  end: number;
  /** With the tags of WebVTT. */
  text: string;
}

export function soundOf(
  { sounds }: ConvertedItem,
  { sound }: Pick<ConversionWish, 'sound'>,
): SoundTrack | undefined {
  return (
    sounds.find(({ number }) => number === sound) ?? sounds.find(({ isDefault }) => isDefault) ?? sounds[0]
  );
}

import type {
  ConvertedItem,
  PictureTrack,
  SoundTrack,
  SubtitleTrack,
} from '../../../src/native/playerKit/ConvertedItem';

/** What ffprobe says of a source, as far as it matters here. */
export interface Description {
  streams?: DescribedStream[];
  /** The variants of a playlist, or the channels of a transport stream. */
  programs?: { streams?: { index: number }[] }[];
  chapters?: { start_time?: string }[];
  format?: { format_name?: string; start_time?: string; duration?: string; bit_rate?: string };
}

export interface DescribedStream {
  index: number;
  codec_type?: string;
  codec_name?: string;
  profile?: string;
  width?: number;
  height?: number;
  pix_fmt?: string;
  field_order?: string;
  color_transfer?: string;
  avg_frame_rate?: string;
  channels?: number;
  sample_rate?: string;
  tags?: Record<string, string>;
  disposition?: Record<string, number>;
}

export const PICTURE_SUBTITLES = new Set(['dvb_subtitle', 'hdmv_pgs_subtitle', 'dvd_subtitle', 'xsub']);
/** The converter has no way to text for them. */
const UNREADABLE_SUBTITLES = new Set(['dvb_teletext', 'eia_608', 'arib_caption']);
const DYNAMIC_RANGES: Record<string, PictureTrack['dynamicRange']> = {
  smpte2084: 'hdr10',
  'arib-std-b67': 'hlg',
};
const CONTAINERS: Record<string, string> = { mpegts: 'mpeg-ts', 'matroska,webm': 'matroska' };

/** Null where there is neither a picture nor a sound. */
export function readDescription(description: Description, isLive: boolean): ConvertedItem | null {
  const { format, chapters = [] } = description;
  const numbered = number(description.streams ?? []);
  const streams = numbered.filter(belongsTo(bestProgramme(description)));
  const pictures = streams.filter(isPicture).sort((a, b) => sizeOf(b) - sizeOf(a));
  const sounds = streams.filter(({ codec_type }) => codec_type === 'audio');
  if (pictures.length + sounds.length === 0) return null;
  const name = format?.format_name ?? '';
  return {
    isLive,
    start: positive(format?.start_time),
    duration: isLive ? 0 : (positive(format?.duration) ?? 0),
    bitrate: positive(format?.bit_rate),
    container: CONTAINERS[name] ?? (name.includes('mp4') ? 'mp4' : name),
    picture: pictures[0] ? readPicture(pictures[0]) : null,
    sounds: sounds.map(readSound),
    subtitles: streams.filter(isReadableSubtitle).map(readSubtitle),
    chapters: chapters.map(({ start_time }) => Number(start_time) || 0),
  };
}

type NumberedStream = DescribedStream & { number: number };

/** Counts the tracks of each kind from 0, as the converter does. */
function number(streams: DescribedStream[]): NumberedStream[] {
  const counts: Record<string, number> = {};
  return streams.map((stream) => {
    const kind = stream.codec_type ?? '';
    counts[kind] = (counts[kind] ?? -1) + 1;
    return { ...stream, number: counts[kind] };
  });
}

/** Each quality of a playlist has sounds of its own, and each channel of a transponder. */
function bestProgramme({ streams = [], programs = [] }: Description): Set<number> | null {
  const sets = programs.map((programme) => new Set(programme.streams?.map(({ index }) => index)));
  const largest = (set: Set<number>) =>
    Math.max(0, ...streams.filter(({ index }) => set.has(index)).map(sizeOf));
  return sets.sort((a, b) => largest(b) - largest(a) || b.size - a.size)[0] ?? null;
}

const belongsTo =
  (programme: Set<number> | null) =>
  ({ index }: DescribedStream) =>
    programme?.has(index) ?? true;

const sizeOf = ({ width = 0, height = 0 }: DescribedStream) => width * height;

/** The cover of a record is none. */
const isPicture = ({ codec_type, disposition }: DescribedStream) =>
  codec_type === 'video' && !disposition?.attached_pic;

const isReadableSubtitle = ({ codec_type, codec_name = '' }: DescribedStream) =>
  codec_type === 'subtitle' && codec_name !== '' && !UNREADABLE_SUBTITLES.has(codec_name);

function readPicture(stream: NumberedStream): PictureTrack {
  const { field_order: order = 'unknown' } = stream;
  const [frames = 0, seconds = 0] = (stream.avg_frame_rate ?? '').split('/').map(Number);
  return {
    number: stream.number,
    codec: stream.codec_name ?? '',
    width: stream.width,
    height: stream.height,
    frameRate: frames > 0 && seconds > 0 ? frames / seconds : undefined,
    isInterlaced: order === 'unknown' ? undefined : order !== 'progressive',
    pixelFormat: stream.pix_fmt,
    profile: stream.profile,
    dynamicRange: DYNAMIC_RANGES[stream.color_transfer ?? ''],
  };
}

const readSound = (stream: NumberedStream): SoundTrack => ({
  ...readNames(stream),
  channels: stream.channels,
  sampleRate: positive(stream.sample_rate),
});

const readSubtitle = (stream: NumberedStream): SubtitleTrack => ({
  ...readNames(stream),
  isPicture: PICTURE_SUBTITLES.has(stream.codec_name ?? ''),
});

const readNames = ({ number, codec_name, tags, disposition }: NumberedStream) => ({
  number,
  codec: codec_name ?? '',
  language: tags?.language === 'und' ? undefined : tags?.language,
  title: tags?.title,
  isDefault: disposition?.default === 1,
});

function positive(value: string | undefined): number | undefined {
  const number = Number(value);
  return number > 0 ? number : undefined;
}

import type { DescribedStream, Description } from './readDescription';

const STREAM = /^ +Stream #0:(\d+)(?:\[0x\w+\])?(?:\((\w+)\))?: (\w+): (\w+)(?: \(([^/)]+)\))?(.*)$/;
const TITLE = /^ +title +: (.*)$/;
const CHAPTER = /^ +Chapter #0:\d+: start ([\d.]+)/;
const FACTS =
  /^ +Duration: (?:N\/A|(\d+):(\d+):([\d.]+))(?:, start: ([\d.]+))?.* bitrate: (?:N\/A|(\d+) kb\/s)/;
const CHANNELS: Record<string, number> = { mono: 1, stereo: 2, '5.1': 6, '7.1': 8 };

/** Only names that a file gives itself are longer, and the patterns would take hours for some. */
const LONGEST_LINE = 1_000;

/** Reads what the converter says of its input before it begins: the same that ffprobe would tell, in words. */
export function readInputReport(report: string): Description {
  const streams: DescribedStream[] = [];
  const chapters: { start_time: string }[] = [];
  const format: Description['format'] = { format_name: /^Input #0, ([\w,]+), from/m.exec(report)?.[1] };
  let isInChapter = false;
  for (const whole of report.split('\n')) {
    const line = whole.slice(0, LONGEST_LINE);
    if (line.startsWith('Stream mapping:')) break;
    const chapter = CHAPTER.exec(line);
    const stream = STREAM.exec(line);
    const title = TITLE.exec(line)?.[1];
    if (chapter) chapters.push({ start_time: chapter[1]! });
    if (chapter || stream) isInChapter = chapter !== null;
    if (stream) streams.push(readStream(stream));
    else if (title && !isInChapter) Object.assign(streams.at(-1)?.tags ?? {}, { title });
    const [, hours, minutes, seconds, start, kilobits] = FACTS.exec(line) ?? [];
    if (seconds) format.duration = `${Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds)}`;
    if (start) format.start_time = start;
    if (kilobits) format.bit_rate = `${kilobits}000`;
  }
  return { streams, chapters, format };
}

function readStream([, index, language, kind = '', codec, profile, rest = '']: string[]): DescribedStream {
  const [, width, height] = /, (\d+)x(\d+)/.exec(rest) ?? [];
  const [, pixelFormat, colours = ''] = /^(?: \([^)]*\))?, (\w+)(?:\(([^)]*)\))?/.exec(rest) ?? [];
  const [, sampleRate, layout = ''] = /, (\d+) Hz, ([\w.]+)/.exec(rest) ?? [];
  return {
    index: Number(index),
    codec_type: kind.toLowerCase(),
    codec_name: codec,
    profile,
    ...(width && { width: Number(width), height: Number(height) }),
    ...(kind === 'Video' && {
      pix_fmt: pixelFormat,
      field_order: readFieldOrder(colours),
      color_transfer: /\w+\/\w+\/([\w-]+)/.exec(colours)?.[1],
      avg_frame_rate: `${/, ([\d.]+) fps/.exec(rest)?.[1] ?? 0}/1`,
    }),
    ...(sampleRate && {
      sample_rate: sampleRate,
      channels: CHANNELS[layout] ?? (Number(layout) || undefined),
    }),
    tags: language ? { language } : {},
    disposition: { default: +rest.includes('(default)'), attached_pic: +rest.includes('(attached pic)') },
  };
}

function readFieldOrder(colours: string): string | undefined {
  if (colours.includes('progressive')) return 'progressive';
  return /(top|bottom) (coded )?first/.test(colours) ? 'interlaced' : undefined;
}

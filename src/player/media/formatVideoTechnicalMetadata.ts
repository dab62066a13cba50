/*
 * Turns the technical facts of a video into short texts in a fixed order. Codec names go through
 * the spelling patterns first, then the label table, and otherwise stay as they came. Missing
 * facts are dropped, so the result holds no empty texts.
 */
import type { VideoMetadata } from './VideoMetadata';

const LABELS = new Map([
  ['hls', 'HLS'],
  ['mpeg-ts', 'MPEG-TS'],
  ['mp4', 'MP4'],
  ['matroska', 'MKV'],
  ['mkv', 'MKV'],
  ['webm', 'WebM'],
  ['dash', 'DASH'],
  ['smooth-streaming', 'Smooth Streaming'],
  ['h264', 'H.264'],
  ['hevc', 'HEVC'],
  ['mpeg2video', 'MPEG-2'],
  ['vp9', 'VP9'],
  ['av1', 'AV1'],
  ['aac', 'AAC'],
  ['ac3', 'AC-3'],
  ['eac3', 'E-AC-3'],
  ['mp2', 'MP2'],
  ['mp3', 'MP3'],
  ['opus', 'Opus'],
  ['flac', 'FLAC'],
  ['dts', 'DTS'],
  ['truehd', 'TrueHD'],
  ['sdr', 'SDR'],
  ['hdr10', 'HDR10'],
  ['hdr10-plus', 'HDR10+'],
  ['dolby-vision', 'Dolby Vision'],
  ['hlg', 'HLG'],
]);

/** Codecs that players write in several ways. The first match counts: E-AC-3 holds the word AC-3. */
const SPELLINGS: readonly [RegExp, label: string][] = [
  [/\b(e-?|enhanced )ac-?3\b/, 'E-AC-3'],
  [/\bac-?3\b/, 'AC-3'],
  [/\baac\b/, 'AAC'],
  [/\b(hevc|h\.?265)\b/, 'HEVC'],
  [/\b(avc|h\.?264)\b/, 'H.264'],
];

const CHANNEL_LABELS = new Map([
  [2, 'Stereo'],
  [6, '5.1'],
  [8, '7.1'],
]);

const isKnown = (text: string | undefined): text is string => !!text && text !== 'unknown';

/**
 * The lookup is exact and case-sensitive; a text without a label is returned unchanged.
 */
const displayLabel = (text: string | undefined) => (isKnown(text) ? (LABELS.get(text) ?? text) : undefined);

export function displayCodecName(codec: string | undefined): string | undefined {
  const spelling = codec?.trim().toLowerCase() ?? '';
  // The patterns see the trimmed lower-case spelling, but the fallback gets the original text:
  // "H265" becomes "HEVC", while "VP9" misses the key "vp9" and is shown as written.
  return SPELLINGS.find(([pattern]) => pattern.test(spelling))?.[1] ?? displayLabel(codec);
}

/** What the player shows as technical information, each fact a text of its own. */
export function formatVideoTechnicalMetadata(metadata?: VideoMetadata | null): string[] {
  if (!metadata) return [];
  const { width, height, fps, bitrate, audioCodecs = [], audioCodec, audioChannelCount: channels } = metadata;
  // Labels are made before duplicates are removed, so "ac3" and "AC-3" end up as a single "AC-3".
  const audioNames = [...audioCodecs, audioCodec].map(displayCodecName).filter(Boolean);
  // A missing or zero number makes its && yield something other than a text, which the filter
  // removes. A rate of 23.976 is shown as "24 FPS".
  return [
    width && height && `${width}x${height}`,
    fps && `${Math.round(fps)} FPS`,
    displayLabel(metadata.hdrFormat),
    displayCodecName(metadata.videoCodec),
    [...new Set(audioNames)].join('/'),
    metadata.spatialAudioFormat,
    channels && (CHANNEL_LABELS.get(channels) ?? `${channels} ch`),
    displayLabel(metadata.container),
    bitrate && `${Math.round(bitrate / 1000)} kbps`,
  ].filter((item) => typeof item === 'string' && item !== '') as string[];
}

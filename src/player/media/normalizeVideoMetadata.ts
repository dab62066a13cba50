/*
 * Turns the loosely shaped report of a player into VideoMetadata. Values are taken as unknown and
 * pass through small readers that return either a valid value or undefined. Where several fields
 * can hold the same fact, the first valid one wins, with the video track asked last.
 */
import type { VideoMetadata } from './VideoMetadata';

type RawRecord = Record<string, unknown>;

const HDR_FORMATS = new Map([
  ['sdr', 'sdr'],
  ['hdr10', 'hdr10'],
  ['hdr10+', 'hdr10-plus'],
  ['hdr10-plus', 'hdr10-plus'],
  ['hlg', 'hlg'],
  ['dolby-vision', 'dolby-vision'],
]);

/**
 * Anything but an object becomes an empty record, so fields of an absent part can be read without
 * a check.
 */
const readRecord = (value: unknown) =>
  (typeof value === 'object' && value !== null ? value : {}) as RawRecord;

/**
 * Gives the trimmed text; blank text and other types become undefined.
 */
const readText = (value: unknown) => (typeof value === 'string' && value.trim()) || undefined;

function readTexts(value: unknown): string[] | undefined {
  // Entries that are not text are skipped. If none remain, undefined is returned and not an empty
  // list, so the field is left out.
  const texts = Array.isArray(value) ? value.map(readText).filter((text) => text !== undefined) : [];
  return texts.length > 0 ? texts : undefined;
}

/**
 * Zero, negative numbers, NaN and Infinity are passed over, so a width of 0 lets the next source
 * count.
 */
const firstPositive = (...values: unknown[]) =>
  values.find(
    (value): value is number => typeof value === 'number' && value > 0 && value < Number.POSITIVE_INFINITY,
  );

/** Whose size, rate and bitrate stand in for those of the media. */
function readVideoTrack({ videoTrack, videoTracks }: RawRecord): RawRecord {
  // A single videoTrack wins over the list, even when it lacks a size. From the list, the selected
  // track is taken, or else the first.
  if (videoTrack) return readRecord(videoTrack);
  const tracks = Array.isArray(videoTracks) ? videoTracks.map(readRecord) : [];
  return tracks.find((track) => track.selected) ?? tracks[0] ?? {};
}

function readHdrFormat({ dynamicRange, hdrFormat }: RawRecord): string | undefined {
  // Spaces and underscores become hyphens before the lookup, so "Dolby Vision" finds
  // "dolby-vision". A range that is not in the table gives way to hdrFormat as reported.
  const range = readText(dynamicRange)?.toLowerCase().replace(/[\s_]/g, '-');
  return HDR_FORMATS.get(range ?? '') ?? readText(hdrFormat);
}

/** Players name the same fact in several ways; what is no valid value is left out. */
export function normalizeVideoMetadata(report?: object | null): VideoMetadata {
  const raw = readRecord(report);
  const naturalSize = readRecord(raw.naturalSize);
  const videoSize = readRecord(raw.videoSize);
  const track = readVideoTrack(raw);
  const metadata: VideoMetadata = {
    width: firstPositive(raw.width, naturalSize.width, videoSize.width, track.width),
    height: firstPositive(raw.height, naturalSize.height, videoSize.height, track.height),
    fps: firstPositive(raw.fps, raw.frameRate, track.fps, track.frameRate),
    bitrate: firstPositive(raw.bitrate, track.bitrate),
    container: readText(raw.container),
    durationMs: firstPositive(raw.durationMs),
    beginning: readText(raw.beginning),
    videoCodec: readText(raw.videoCodec),
    audioCodecs: readTexts(raw.audioCodecs),
    textCodecs: readTexts(raw.textCodecs),
    pixelFormat: readText(raw.pixelFormat),
    videoProfile: readText(raw.videoProfile),
    videoLevel: firstPositive(raw.videoLevel),
    hdrFormat: readHdrFormat(raw),
    colorTransfer: readText(raw.colorTransfer),
    colorPrimaries: readText(raw.colorPrimaries),
    audioCodec: readText(raw.audioCodec),
    audioProfile: readText(raw.audioProfile),
    audioChannelCount: firstPositive(raw.audioChannelCount),
    audioSampleRate: firstPositive(raw.audioSampleRate),
    spatialAudioFormat: readText(raw.spatialAudioFormat),
  };
  // Undefined fields are removed altogether, so the presence of a key means a known value and
  // spreading the result cannot overwrite one with undefined.
  return Object.fromEntries(Object.entries(metadata).filter(([, value]) => value !== undefined));
}

/*
 * Describes a stream from its address and merges two such descriptions into one. Detection fills
 * in the kind and the container and leaves the rest open. Merging goes field by field and prefers
 * the first profile, so the order of the arguments decides which source is believed. Neither step
 * changes its input.
 */
import { detectStreamKind } from '../../core/playerBackend/detectStreamKind';
import type { StreamKind } from '../../core/playerBackend/playerBackendTable';

/** What is being played, as far as its address and its player tell. "unknown" in a text means the same as no text. */
export interface StreamProfile {
  streamKind: StreamKind;
  container: string;
  sourceHint: 'url' | 'native-metadata' | 'merged';
  drm: string;
  videoCodec?: string;
  audioCodecs?: string[];
  textCodecs?: string[];
  width?: number;
  height?: number;
  fps?: number;
  bitrate?: number;
  videoLevel?: number;
  pixelFormat?: string;
  videoProfile?: string;
  hdrFormat?: string;
}

/** The first match counts. */
const CONTAINERS: readonly [container: string, RegExp][] = [
  ['hls', /[./]m3u8/],
  ['mpeg-ts', /\.ts$|\.ts\/|\/ts/],
  ['mp4', /\.(mp4|m4v)$|\.mp4\//],
  ['matroska', /\.mkv$/],
  ['webm', /\.webm$/],
  ['dash', /\.mpd$|\/mpd/],
  ['smooth-streaming', /\.ism\/manifest/],
];

export function detectContainerFromUrl(url: string): string {
  // The query and fragment are cut off first, so an .m3u8 in a parameter does not count. Lower
  // case is needed because the patterns have no i flag.
  const address = url.toLowerCase().replace(/[?#].*$/s, '');
  // Order settles addresses that fit several patterns: a path with a folder a.ts and a file
  // index.m3u8 is HLS, not MPEG-TS.
  return CONTAINERS.find(([, pattern]) => pattern.test(address))?.[0] ?? 'unknown';
}

export function detectStreamProfile(url: string): StreamProfile {
  return {
    streamKind: detectStreamKind(url),
    container: detectContainerFromUrl(url),
    sourceHint: 'url',
    drm: 'unknown',
  };
}

const isKnown = (text: string | undefined) => !!text && text !== 'unknown';

/**
 * Takes the first known text of the two. If neither is known, the first stays unless it is
 * undefined, so undefined and "unknown" give "unknown".
 */
const firstKnown = <T extends string | undefined>(first: T, second: T): T =>
  [first, second].find(isKnown) ?? first ?? second;

/**
 * Zero, negative numbers, NaN and Infinity are skipped; with no valid number the result is
 * undefined.
 */
const firstPositive = (...values: (number | undefined)[]) =>
  values.find((value) => value !== undefined && value > 0 && value < Number.POSITIVE_INFINITY);

function joinCodecs(first: string[] | undefined, second: string[] | undefined): string[] | undefined {
  // The Set keeps the order of first appearance: ["aac", "unknown"] and ["aac", "ac3"] give
  // ["aac", "ac3"]. If nothing known remains, the next line returns one of the lists unchanged.
  const known = [...new Set([...(first ?? []), ...(second ?? [])])].filter(isKnown);
  return known.length > 0 ? known : (first ?? second);
}

/** One profile in which what the first knows wins. */
export function mergeStreamProfiles(first: StreamProfile, second?: StreamProfile | null): StreamProfile {
  // Hands back the same object, so callers must not treat the result as a copy of their own.
  if (!second) return first;
  // The strongest hint of the two is kept: 'merged', then 'native-metadata', then 'url'. An
  // address profile joined with a player's becomes 'native-metadata'; 'merged' comes out only if
  // one side already had it.
  const hints = [first.sourceHint, second.sourceHint];
  return {
    streamKind: firstKnown(first.streamKind, second.streamKind),
    container: firstKnown(first.container, second.container),
    sourceHint: (['merged', 'native-metadata'] as const).find((hint) => hints.includes(hint)) ?? 'url',
    drm: firstKnown(first.drm, second.drm),
    videoCodec: firstKnown(first.videoCodec, second.videoCodec),
    audioCodecs: joinCodecs(first.audioCodecs, second.audioCodecs),
    textCodecs: joinCodecs(first.textCodecs, second.textCodecs),
    width: firstPositive(first.width, second.width),
    height: firstPositive(first.height, second.height),
    fps: firstPositive(first.fps, second.fps),
    bitrate: firstPositive(first.bitrate, second.bitrate),
    videoLevel: firstPositive(first.videoLevel, second.videoLevel),
    pixelFormat: first.pixelFormat ?? second.pixelFormat,
    videoProfile: first.videoProfile ?? second.videoProfile,
    hdrFormat: firstKnown(first.hdrFormat, second.hdrFormat),
  };
}

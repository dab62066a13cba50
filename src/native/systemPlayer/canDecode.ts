import type { RelayedMedia } from '../mediaRelay';

/** Codecs that have a container of their own; all others are asked for inside an MP4 file. */
const CONTAINERS: readonly [codec: RegExp, type: string][] = [
  [/^mp3$/, 'audio/mpeg'],
  [/^(vp8|vp0?9|vorbis|opus)/, 'video/webm; codecs="$"'],
  [/^pcm/, 'audio/wav; codecs="1"'],
];

const answers = new Map<string, boolean>();

/**
 * Without a decoder Chromium plays AC-3 in silence and HEVC without a picture, and reports no error: it has to be
 * asked before.
 */
export function canDecode(codec: string): boolean {
  const known = answers.get(codec);
  if (known !== undefined || codec === '') return known ?? true;
  const [, type = 'video/mp4; codecs="$"'] = CONTAINERS.find(([pattern]) => pattern.test(codec)) ?? [];
  const answer = document.createElement('video').canPlayType(type.replace('$', codec)) !== '';
  answers.set(codec, answer);
  return answer;
}

export function videoTracksOf({ videoTracks }: RelayedMedia) {
  return videoTracks.map(({ codec, width, height, frameRate, bitrate }) => ({
    supported: canDecode(codec),
    ...(width && height && { size: { width, height } }),
    frameRate: frameRate ?? null,
    bitrate: bitrate ?? null,
    ...(codec && { mimeType: `video/${codec.split('.')[0]}` }),
  }));
}

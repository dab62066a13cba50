import type { RelayedMedia, RelayedVideoTrack } from '../../../src/native/mediaRelay';
import type { ConvertedItem, PictureTrack } from '../../../src/native/playerKit/ConvertedItem';
import { PICTURE_SUBTITLES } from './readDescription';

/** What the relay calls by the words of MIME types. */
const CODECS: readonly [RegExp, string][] = [
  [/^avc/, 'h264'],
  [/^(hvc|hev)/, 'hevc'],
  [/^mp4a\.40/, 'aac'],
  [/^ac-3/, 'ac3'],
  [/^ec-3/, 'eac3'],
];
/** H.264 with 8 bits in the usual form of colours: baseline, main, extended, high. */
const PLAIN_PROFILES = /^avc.\.(42|4d|58|64)/i;

const codecOf = (codec: string) => CODECS.find(([pattern]) => pattern.test(codec))?.[1] ?? codec;

/** What the relay has seen of a source. */
export function describeStream(media: RelayedMedia): ConvertedItem {
  const [picture] = media.videoTracks;
  return {
    isLive: media.isLive,
    comesOnce: media.comesOnce,
    beginning: media.beginning,
    duration: media.duration,
    container: media.form === 'transport-stream' ? 'mpeg-ts' : undefined,
    picture: picture ? describePicture(picture) : null,
    sounds: media.audioTracks.map((track) => ({ ...track, codec: codecOf(track.codec) })),
    subtitles: media.subtitleTracks
      .filter(({ codec }) => codec !== 'dvb_teletext')
      .map((track) => ({ ...track, isPicture: PICTURE_SUBTITLES.has(track.codec) })),
    chapters: [],
  };
}

const describePicture = ({ codec, ...track }: RelayedVideoTrack): PictureTrack => ({
  ...track,
  codec: codecOf(codec),
  ...(codec.startsWith('avc') && { pixelFormat: PLAIN_PROFILES.test(codec) ? 'yuv420p' : 'other' }),
});

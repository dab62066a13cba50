import type { VLPlayerKitMedia, VLPlayerKitTrack } from '../playerKit';
import { type ConvertedItem, type SoundTrack, type SubtitleTrack, soundOf } from './ConvertedItem';

export function describeMedia(item: ConvertedItem, chosenSound?: number): VLPlayerKitMedia {
  const { picture, sounds, subtitles } = item;
  const sound = soundOf(item, { sound: chosenSound });
  return {
    width: picture?.width,
    height: picture?.height,
    fps: picture?.frameRate,
    bitrate: item.bitrate,
    container: item.container,
    beginning: item.beginning,
    videoCodec: picture?.codec,
    audioCodecs: sounds.map(({ codec }) => codec),
    textCodecs: subtitles.map(({ codec }) => codec),
    pixelFormat: picture?.pixelFormat,
    videoProfile: picture?.profile,
    dynamicRange: picture?.dynamicRange,
    audioCodec: sound?.codec,
    audioChannelCount: sound?.channels,
    audioSampleRate: sound?.sampleRate,
  };
}

export const describeTrack =
  (selected: number | undefined) =>
  ({ number, codec, language, title, isDefault = false }: SoundTrack | SubtitleTrack): VLPlayerKitTrack => ({
    id: number,
    codec,
    language,
    title,
    dispositionDefault: isDefault,
    selected: number === selected,
  });

/** What the converter makes of an item, as a media element asks for it. */
export function convertedType({ picture, sounds }: Pick<ConvertedItem, 'picture' | 'sounds'>): string {
  const codecs = [...(picture ? ['avc1.640033'] : []), ...(sounds.length > 0 ? ['mp4a.40.2'] : [])];
  return `${picture ? 'video' : 'audio'}/mp4; codecs="${codecs.join(',')}"`;
}

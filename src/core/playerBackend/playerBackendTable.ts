/**
 * Lists, for each platform, the playback back-ends it offers and what each can do. Every entry
 * starts from one base object; shared groups of abilities and abilities of its own are laid over
 * it, and the finished entries stand in a table keyed by platform. A second table with the same
 * keys names a default player type. All of it is plain data built once when the module loads, and
 * entries may share nested objects.
 */
export type PlayerType = 'native' | 'vlplayer';
export type PlayerRuntimePlatform = 'ios' | 'tvos' | 'android' | 'android-tv' | 'unknown';
export type StreamKind = 'hls' | 'mp4' | 'ts' | 'unknown';
/**
 * An id alone does not tell the abilities: 'android-exoplayer' has picture-in-picture on 'android'
 * but not on 'android-tv', so an entry is identified by platform and id together.
 */
export type PlayerBackendId =
  'apple-vlplayer' | 'apple-avplayer' | 'android-exoplayer' | 'android-vlplayerkit';

const NO_OUTPUT = {
  directPictureInPicture: false,
  directAirPlayVideo: false,
  directExternalAudioRoute: false,
  sampleBufferOutput: false,
  avPlayerHandoff: false,
  hlsPreparation: false,
};

const NO_TUNING = { hardwareDecode: false, asynchronousDecompression: false, displayFrameRate: false };

/** What every back-end can do; the table adds what only some can. */
const BASE = {
  streamKinds: ['hls', 'mp4', 'ts', 'unknown'] as readonly StreamKind[],
  supportsAudioTrackSelection: true,
  supportsTextTrackSelection: true,
  supportsPictureInPicture: false,
  supportsAirPlayRoutePicker: false,
  supportsExternalPlayback: false,
  supportsSeeking: true,
  supportsPlaybackRate: false,
  /** Delays of sound and subtitles. */
  supportsTimingOffsets: false,
  supportsChapterSelection: false,
  supportsVideoUpscaling: false,
  /** The back-end connects live streams again by itself. */
  supportsNativeLiveReconnect: false,
  systemOutput: NO_OUTPUT,
  tuning: NO_TUNING,
};

/**
 * The false values in BASE have the type boolean here, so an entry may set them to true. A field
 * added to BASE becomes part of every entry.
 */
type Abilities = typeof BASE;

export interface PlayerBackendCapability extends Abilities {
  backend: PlayerBackendId;
  playerType: PlayerType;
  platform: PlayerRuntimePlatform;
}

const KIT: Partial<Abilities> = {
  supportsPlaybackRate: true,
  supportsTimingOffsets: true,
  supportsChapterSelection: true,
  supportsVideoUpscaling: true,
  supportsNativeLiveReconnect: true,
  tuning: { ...NO_TUNING, hardwareDecode: true },
};

const PHONE_PICTURE_IN_PICTURE: Partial<Abilities> = {
  supportsPictureInPicture: true,
  systemOutput: { ...NO_OUTPUT, directPictureInPicture: true },
};

function backend(
  platform: PlayerRuntimePlatform,
  id: PlayerBackendId,
  playerType: PlayerType,
  ...abilities: Partial<Abilities>[]
): PlayerBackendCapability {
  // Object.assign is shallow and later parts win: a systemOutput or tuning replaces the whole
  // earlier object, so it must name every flag or spread NO_OUTPUT or NO_TUNING first. On 'tvos',
  // KIT sets supportsPlaybackRate to true while supportsPictureInPicture stays false from BASE.
  return Object.assign({ backend: id, playerType, platform, ...BASE }, ...abilities);
}

/** The back-ends of each platform, in the order in which they are offered. */
export const PLAYER_BACKENDS: Readonly<Record<PlayerRuntimePlatform, readonly PlayerBackendCapability[]>> = {
  ios: [
    backend('ios', 'apple-vlplayer', 'vlplayer', KIT, {
      supportsPictureInPicture: true,
      supportsAirPlayRoutePicker: true,
      systemOutput: {
        ...NO_OUTPUT,
        directPictureInPicture: true,
        directAirPlayVideo: true,
        sampleBufferOutput: true,
      },
    }),
    backend('ios', 'apple-avplayer', 'native', {
      supportsPictureInPicture: true,
      supportsAirPlayRoutePicker: true,
      supportsExternalPlayback: true,
      systemOutput: {
        directPictureInPicture: true,
        directAirPlayVideo: true,
        directExternalAudioRoute: true,
        sampleBufferOutput: false,
        avPlayerHandoff: true,
        hlsPreparation: true,
      },
      tuning: { ...NO_TUNING, hardwareDecode: true },
    }),
  ],
  tvos: [
    backend('tvos', 'apple-vlplayer', 'vlplayer', KIT, {
      systemOutput: { ...NO_OUTPUT, sampleBufferOutput: true },
    }),
  ],
  android: [
    backend('android', 'android-exoplayer', 'native', PHONE_PICTURE_IN_PICTURE, {
      supportsPlaybackRate: true,
    }),
    backend('android', 'android-vlplayerkit', 'vlplayer', PHONE_PICTURE_IN_PICTURE, KIT),
  ],
  'android-tv': [
    backend('android-tv', 'android-exoplayer', 'native', { supportsPlaybackRate: true }),
    backend('android-tv', 'android-vlplayerkit', 'vlplayer', KIT),
  ],
  unknown: [],
};

/**
 * A default does not promise an entry: 'unknown' gets 'native' although its list is empty. On the
 * other platforms it is the type of the first entry.
 */
export const DEFAULT_PLAYER_TYPES: Readonly<Record<PlayerRuntimePlatform, PlayerType>> = {
  ios: 'vlplayer',
  tvos: 'vlplayer',
  android: 'native',
  'android-tv': 'native',
  unknown: 'native',
};

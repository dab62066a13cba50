import { deviceFacts } from '../../native/deviceFacts';
import { isTV as deviceIsTV } from '../device/runtimePlatform';
import {
  DEFAULT_PLAYER_TYPES,
  PLAYER_BACKENDS,
  type PlayerBackendCapability,
  type PlayerBackendId,
  type PlayerRuntimePlatform,
  type PlayerType,
  type StreamKind,
} from './playerBackendTable';

/** What can take the player kit from an Android device; an unknown fact takes nothing. */
export interface PlayerRuntimeEnvironment {
  androidSdkVersion?: number;
  androidMpvAvailable?: boolean;
}

export const VLPLAYERKIT_MIN_ANDROID_SDK = 26;

interface PlatformQuery {
  platformOS?: string;
  isTV?: boolean;
  runtimeEnvironment?: PlayerRuntimeEnvironment;
}

export interface PlayerPreference extends PlatformQuery {
  preferredPlayer: PlayerType | null | undefined;
  streamKind?: StreamKind;
  /** Lets the system player of the iPhone through, which people cannot choose. */
  allowInternalPlayer?: boolean;
}

export function getRuntimePlatform(platformOS = 'android', isTV = deviceIsTV): PlayerRuntimePlatform {
  if (platformOS === 'ios') return isTV ? 'tvos' : 'ios';
  if (platformOS === 'android') return isTV ? 'android-tv' : 'android';
  return 'unknown';
}

function readMpvAvailable(): boolean | undefined {
  try {
    const available = deviceFacts.viewConstants('VLPlayerKitView')?.mpvAvailable;
    return typeof available === 'boolean' ? available : undefined;
  } catch {
    return undefined;
  }
}

export function getCurrentPlayerRuntimeEnvironment(): PlayerRuntimeEnvironment {
  return {
    androidSdkVersion: deviceFacts.androidSdkVersion ?? undefined,
    androidMpvAvailable: readMpvAvailable(),
  };
}

/** The facts of this device say nothing about another platform or form. */
function environmentOf(platformOS: string, isTV: boolean): PlayerRuntimeEnvironment {
  return platformOS === 'android' && isTV === deviceIsTV ? getCurrentPlayerRuntimeEnvironment() : {};
}

function isWithdrawn({ backend }: PlayerBackendCapability, environment: PlayerRuntimeEnvironment): boolean {
  const { androidMpvAvailable, androidSdkVersion = VLPLAYERKIT_MIN_ANDROID_SDK } = environment;
  return (
    backend === 'android-vlplayerkit' &&
    (androidMpvAvailable === false || androidSdkVersion < VLPLAYERKIT_MIN_ANDROID_SDK)
  );
}

export function getPlayerCapabilitiesForPlatform(
  platformOS = 'android',
  isTV = deviceIsTV,
  runtimeEnvironment = environmentOf(platformOS, isTV),
): PlayerBackendCapability[] {
  return PLAYER_BACKENDS[getRuntimePlatform(platformOS, isTV)].filter(
    (capability) => !isWithdrawn(capability, runtimeEnvironment),
  );
}

export function getPlayerCapabilities(
  query: PlatformQuery & { playerType: PlayerType },
): PlayerBackendCapability | null {
  const { platformOS, isTV, playerType, runtimeEnvironment } = query;
  const capabilities = getPlayerCapabilitiesForPlatform(platformOS, isTV, runtimeEnvironment);
  return capabilities.find((capability) => capability.playerType === playerType) ?? null;
}

/** The players that people can choose. */
export function getAvailablePlayerTypesForPlatform(
  platformOS?: string,
  isTV?: boolean,
  runtimeEnvironment?: PlayerRuntimeEnvironment,
): PlayerType[] {
  return getPlayerCapabilitiesForPlatform(platformOS, isTV, runtimeEnvironment)
    .filter(({ backend }) => backend !== 'apple-avplayer')
    .map(({ playerType }) => playerType);
}

export function getDefaultPlayerTypeForPlatform(
  platformOS?: string,
  isTV?: boolean,
  runtimeEnvironment?: PlayerRuntimeEnvironment,
): PlayerType {
  const preferred = DEFAULT_PLAYER_TYPES[getRuntimePlatform(platformOS, isTV)];
  const available = getAvailablePlayerTypesForPlatform(platformOS, isTV, runtimeEnvironment);
  return available.includes(preferred) ? preferred : (available[0] ?? preferred);
}

export function normalizePlayerTypeForPlatform(
  playerType: PlayerType | null | undefined,
  platformOS?: string,
  isTV?: boolean,
  runtimeEnvironment?: PlayerRuntimeEnvironment,
  allowInternalPlayer = false,
): PlayerType {
  const isInternal = playerType === 'native' && getRuntimePlatform(platformOS, isTV) === 'ios';
  if (isInternal && allowInternalPlayer) return playerType;
  const available = getAvailablePlayerTypesForPlatform(platformOS, isTV, runtimeEnvironment);
  return (
    available.find((type) => type === playerType) ??
    getDefaultPlayerTypeForPlatform(platformOS, isTV, runtimeEnvironment)
  );
}

/** The player that plays. Each plays every kind of stream, so only the device decides beside the preference. */
export function selectEffectivePlayer(preference: PlayerPreference): PlayerType {
  const { preferredPlayer, platformOS, isTV, runtimeEnvironment, allowInternalPlayer } = preference;
  return normalizePlayerTypeForPlatform(
    preferredPlayer,
    platformOS,
    isTV,
    runtimeEnvironment,
    allowInternalPlayer === true,
  );
}

export function isPlayerTypeCompatibleWithStream(
  query: PlatformQuery & { playerType: PlayerType; streamKind: StreamKind },
): boolean {
  const { playerType, streamKind, ...platform } = query;
  return (
    getPlayerCapabilities(query)?.streamKinds.includes(streamKind) === true &&
    selectEffectivePlayer({ ...platform, preferredPlayer: playerType }) === playerType
  );
}

export function getSwitchablePlayerTypesForStream(
  platformOS?: string,
  isTV?: boolean,
  streamKind: StreamKind = 'unknown',
  runtimeEnvironment?: PlayerRuntimeEnvironment,
): PlayerType[] {
  const platform = { platformOS, isTV, runtimeEnvironment };
  return getAvailablePlayerTypesForPlatform(platformOS, isTV, runtimeEnvironment).filter((playerType) =>
    isPlayerTypeCompatibleWithStream({ ...platform, playerType, streamKind }),
  );
}

/** What the chosen back-end can do for one stream. */
export interface EffectivePlayerCapabilities {
  runtimePlatform: PlayerRuntimePlatform;
  backend: PlayerBackendId;
  playerType: PlayerType;
  effectivePlayer: PlayerType;
  supportsPiP: boolean;
  supportsAirPlay: boolean;
  supportsExternalPlayback: boolean;
  directPictureInPicture: boolean;
  directAirPlayVideo: boolean;
  directExternalAudioRoute: boolean;
  sampleBufferOutput: boolean;
  supportsTextTracks: boolean;
  supportsAudioTracks: boolean;
  supportsSeeking: boolean;
  supportsPlaybackRate: boolean;
  supportsTimingOffsets: boolean;
  supportsChapterSelection: boolean;
  supportsNativeLiveReconnect: boolean;
  avPlayerHandoff: boolean;
  hlsPreparation: boolean;
}

export function deriveEffectivePlayerCapabilities(preference: PlayerPreference): EffectivePlayerCapabilities {
  const playerType = selectEffectivePlayer(preference);
  // A platform without a table plays with the system player and promises nothing.
  const record = getPlayerCapabilities({ ...preference, playerType });
  const output = record?.systemOutput;
  return {
    runtimePlatform: getRuntimePlatform(preference.platformOS, preference.isTV),
    backend: record?.backend ?? 'android-exoplayer',
    playerType,
    effectivePlayer: playerType,
    supportsPiP: record?.supportsPictureInPicture ?? false,
    supportsAirPlay: record?.supportsAirPlayRoutePicker ?? false,
    supportsExternalPlayback: record?.supportsExternalPlayback ?? false,
    directPictureInPicture: output?.directPictureInPicture ?? false,
    directAirPlayVideo: output?.directAirPlayVideo ?? false,
    directExternalAudioRoute: output?.directExternalAudioRoute ?? false,
    sampleBufferOutput: output?.sampleBufferOutput ?? false,
    supportsTextTracks: record?.supportsTextTrackSelection ?? false,
    supportsAudioTracks: record?.supportsAudioTrackSelection ?? false,
    supportsSeeking: record?.supportsSeeking ?? false,
    supportsPlaybackRate: record?.supportsPlaybackRate ?? false,
    supportsTimingOffsets: record?.supportsTimingOffsets ?? false,
    supportsChapterSelection: record?.supportsChapterSelection ?? false,
    supportsNativeLiveReconnect: record?.supportsNativeLiveReconnect ?? false,
    avPlayerHandoff: output?.avPlayerHandoff ?? false,
    hlsPreparation: output?.hlsPreparation ?? false,
  };
}

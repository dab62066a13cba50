import { fingerprint } from '../../../core/fingerprint';
import type {
  PlayerBackendId,
  PlayerRuntimePlatform,
  PlayerType,
} from '../../../core/playerBackend/playerBackendTable';

/** How a player fared with a source, and how often. The source is known by its hash alone. */
export interface PlaybackObservation {
  version: 1;
  sourceHash: string;
  streamIdHash?: string;
  runtimePlatform: PlayerRuntimePlatform;
  isTV: boolean;
  backend: PlayerBackendId;
  effectivePlayer: PlayerType;
  outcome: 'first-frame' | 'playback-error' | 'fallback' | 'failed' | 'reconnect';
  errorKind?: string;
  reason?: string;
  messageHash?: string;
  streamProfile?: unknown;
  count: number;
  /** In milliseconds, as the next one. */
  firstSeenAt: number;
  lastSeenAt: number;
}

const MAX_OBSERVATIONS = 100;

/** Errors of the players, by what their texts hold. */
const ERROR_KINDS: readonly [RegExp, string][] = [
  [/no audio or video/i, 'vlplayer-no-data'],
  [/http 40[13]|401 unauthorized|403 forbidden/i, 'http-authorization'],
  [
    /^(?=.*mediacodecaudiorenderer).*(decoder init failed|format_supported=no_unsupported_type)/is,
    'android-native-audio-unsupported',
  ],
  [/^nativeunsupportedvideo:/i, 'android-native-video-unsupported'],
  [/^applenativeunsupported:/i, 'apple-native-unsupported'],
  [/^nativemetalunsupported:/i, 'apple-native-metal-unsupported'],
  [/^hlsunsupported:/i, 'hls-unsupported'],
];

/** 32 bits of FNV-1a. */
const hash = (text: string) => fingerprint(text).slice(0, 8);

export const buildPlaybackSourceHash = (first = '', second = ''): string => hash(`${first}|${second}`);

export function buildMessageHash(message: string | undefined): string | undefined {
  const text = message?.trim();
  return text ? hash(text) : undefined;
}

/** What is kept of an error's text, which may hold the address of the stream. */
export function sanitizePlaybackErrorMessage(message: string | undefined): string | undefined {
  if (!message) return undefined;
  return ERROR_KINDS.find(([pattern]) => pattern.test(message))?.[1] ?? 'playback-error';
}

const identityOf = ({
  sourceHash,
  runtimePlatform,
  backend,
  effectivePlayer,
  outcome,
  errorKind = '',
}: PlaybackObservation) =>
  [sourceHash, runtimePlatform, backend, effectivePlayer, outcome, errorKind].join('|');

/** The latest first; what was seen before is counted on. */
export function mergePlaybackObservation(
  list: readonly PlaybackObservation[],
  seen: PlaybackObservation,
): PlaybackObservation[] {
  const isSeen = (known: PlaybackObservation) => identityOf(known) === identityOf(seen);
  const merged = list.map((known) =>
    isSeen(known)
      ? {
          ...known,
          ...seen,
          count: known.count + seen.count,
          firstSeenAt: Math.min(known.firstSeenAt, seen.firstSeenAt),
          lastSeenAt: Math.max(known.lastSeenAt, seen.lastSeenAt),
        }
      : known,
  );
  return (list.some(isSeen) ? merged : [...list, seen])
    .sort((a, b) => b.lastSeenAt - a.lastSeenAt)
    .slice(0, MAX_OBSERVATIONS);
}

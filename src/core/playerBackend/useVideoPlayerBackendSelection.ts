/*
 * Settles which player type is wanted and what kind of stream the address holds, then lets
 * deriveEffectivePlayerCapabilities decide from these, the platform and the override flag.
 */
import { useMemo } from 'react';
import { detectStreamKind } from './detectStreamKind';
import { deriveEffectivePlayerCapabilities } from './playerBackendSelection';
import type { PlayerType } from './playerBackendTable';

export interface VideoPlayerBackendInput {
  streamUrl?: string | null;
  playerType: PlayerType;
  /** What the session prefers to the setting. */
  playerTypeOverride?: PlayerType | null;
  allowInternalPlayerOverride?: boolean;
  platformOS?: string;
  isTV?: boolean;
}

/** The back-end for a stream; the result stays the same object until an input changes. */
export function useVideoPlayerBackendSelection({
  streamUrl,
  playerType,
  playerTypeOverride,
  allowInternalPlayerOverride,
  platformOS,
  isTV,
}: VideoPlayerBackendInput) {
  // Every dependency is a string, a boolean, null or undefined and is compared by value, so a
  // caller may pass a fresh input object on each render without losing the kept result.
  return useMemo(() => {
    const preferredPlayerType = playerTypeOverride ?? playerType;
    // An empty address counts as none, so detectStreamKind is not asked.
    const streamKind = streamUrl ? detectStreamKind(streamUrl) : 'unknown';
    const effectiveCapabilities = deriveEffectivePlayerCapabilities({
      preferredPlayer: preferredPlayerType,
      streamKind,
      allowInternalPlayer: allowInternalPlayerOverride,
      platformOS,
      isTV,
    });
    return {
      preferredPlayerType,
      streamKind,
      effectiveCapabilities,
      effectivePlayer: effectiveCapabilities.effectivePlayer,
    };
  }, [streamUrl, playerType, playerTypeOverride, allowInternalPlayerOverride, platformOS, isTV]);
}

import { useEffect, useEffectEvent } from 'react';
import { clock } from '../../native/clock';

const FIRST_FRAME_TIMEOUT_MS = 10_000;

/** Notices a surface that should play and shows nothing. Each `sessionKey` is another surface. */
export function usePlaybackFirstFrameWatchdog(input: {
  active: boolean;
  sessionKey: string;
  onFailure(): void;
}): void {
  const { active, sessionKey } = input;
  const fail = useEffectEvent(() => input.onFailure());
  // biome-ignore lint/correctness/useExhaustiveDependencies: each surface has its own time
  useEffect(() => {
    if (active) return clock.setTimer(() => fail(), FIRST_FRAME_TIMEOUT_MS);
  }, [active, sessionKey]);
}

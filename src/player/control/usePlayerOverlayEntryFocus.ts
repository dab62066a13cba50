import { useEffect, useState } from 'react';
import { OverlayEntryFocus } from './OverlayEntryFocus';
import type { OverlayControlKey, OverlayFocusRefs } from './usePlayerOverlayController';

export interface OverlayEntryFocusInput {
  /** On TV, with the player ready, its overlay shown and focused, and no panel open. */
  isReady: boolean;
  overlayEntryFocusKey: OverlayControlKey | null;
  focusRefs: OverlayFocusRefs;
  /** Another session asks anew. */
  sessionRevision: number;
}

export function usePlayerOverlayEntryFocus(input: OverlayEntryFocusInput): OverlayEntryFocus {
  const { isReady, overlayEntryFocusKey, sessionRevision } = input;
  const [entry] = useState(() => new OverlayEntryFocus(input.focusRefs));
  // biome-ignore lint/correctness/useExhaustiveDependencies: what was asked for belongs to one session
  useEffect(() => () => entry.forget(), [entry, isReady, sessionRevision]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: after it was forgotten it is asked for again
  useEffect(() => {
    if (isReady) entry.ask(overlayEntryFocusKey);
  }, [entry, isReady, overlayEntryFocusKey, sessionRevision]);
  return entry;
}

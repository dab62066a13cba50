/*
 * Keeps the state of the player overlay: whether it is shown, whether it holds the focus, which
 * control was used last and which one is to take the focus next. Showing the overlay or focusing a
 * control also raises a published counter, whose subscribers can start their hide time anew
 * without a render. The entry key leaves the hook as preferred key only while the overlay is both
 * shown and focused; otherwise that key is null.
 */
import { createRef, type RefObject, useCallback, useEffect, useState } from 'react';
import { isTV } from '../../core/device/runtimePlatform';
import { createPublishedValue } from '../../core/publishedValue';
import { useTVFocusGuideDestinations } from '../../tv/focus/useTVFocusGuideDestinations';
import { useNewest } from '../../tv/useNewest';
import type { TvElement } from '../../ui/ui';
import { SelectReservation } from './SelectReservation';

/** In the order in which they stand. */
export const OVERLAY_CONTROLS = [
  'overlay:back',
  'overlay:pause',
  'overlay:liveEdge',
  'overlay:categories',
  'overlay:guide',
  'overlay:player',
  'overlay:rate',
  'overlay:timing',
  'overlay:chapters',
  'overlay:backendPin',
  'overlay:audio',
  'overlay:text',
  'overlay:airplay',
  'overlay:pip',
  'overlay:minimize',
] as const;

export type OverlayControlKey = (typeof OVERLAY_CONTROLS)[number];
export type OverlayFocusRefs = Readonly<Record<OverlayControlKey, RefObject<TvElement | null>>>;

/** Whether the overlay is shown, and which of its controls has the focus. */
export function usePlayerOverlayController() {
  const [showOverlay, setShowOverlay] = useState(false);
  const [overlayFocusActive, setOverlayFocusActive] = useState(false);
  const [focusedOverlayActionKey, setFocusedOverlayActionKey] = useState<OverlayControlKey>('overlay:pause');
  /** Where the focus is to go next. */
  const [overlayEntryFocusKey, setOverlayEntryFocusKey] = useState<OverlayControlKey | null>(null);
  // Built once by the initialiser, so the refs, the counter and the reservation keep their
  // identity over renders, and the callbacks that depend on them stay the same functions.
  const [lasting] = useState(() => {
    const focusRefs = Object.fromEntries(OVERLAY_CONTROLS.map((key) => [key, createRef<TvElement>()]));
    return {
      focusRefs: focusRefs as unknown as OverlayFocusRefs,
      refs: Object.values(focusRefs),
      selects: new SelectReservation(),
      /** Counts what people do. Nothing is drawn anew for it. */
      activity: createPublishedValue(0),
    };
  });
  const { activity, selects, refs, focusRefs } = lasting;
  const isFocused = showOverlay && overlayFocusActive;
  // Read through `current` inside showOverlayWithActivity, which therefore need not become a new
  // function when the focus changes.
  const wasFocused = useNewest(isFocused);
  // A plain setShowOverlay(false) leaves the focus flag set. Without this reset, a later
  // setShowOverlay(true) would bring the overlay back with the focus already in it.
  useEffect(() => {
    if (!showOverlay) setOverlayFocusActive(false);
  }, [showOverlay]);

  const noteActivity = useCallback(() => activity.set(activity.get() + 1), [activity]);
  /** Focuses a control, and remembers it as the one that was used last. */
  const focusOverlayAction = useCallback(
    (key: OverlayControlKey) => {
      setFocusedOverlayActionKey(key);
      setOverlayEntryFocusKey(key);
      noteActivity();
    },
    [noteActivity],
  );
  const showOverlayWithActivity = useCallback(
    ({ focusOverlay = true }: { focusOverlay?: boolean } = {}) => {
      // Only a TV can show the overlay without focus; elsewhere `focusOverlay: false` has no
      // effect.
      const wantsFocus = !isTV || focusOverlay;
      setShowOverlay(true);
      setOverlayFocusActive(wantsFocus);
      // An overlay that already has the focus keeps its entry key. On TV, with the focus on
      // 'overlay:guide', another call does not send it back to 'overlay:pause'.
      if (wantsFocus && !wasFocused.current) {
        setOverlayEntryFocusKey(isTV ? 'overlay:pause' : 'overlay:back');
        if (isTV) setFocusedOverlayActionKey('overlay:pause');
      }
      noteActivity();
    },
    [noteActivity],
  );
  return {
    showOverlay,
    setShowOverlay,
    overlayFocusActive,
    focusedOverlayActionKey,
    setFocusedOverlayActionKey,
    overlayEntryFocusKey,
    setOverlayEntryFocusKey,
    /** This control takes the focus when it is drawn. */
    preferredOverlayKey: isFocused ? overlayEntryFocusKey : null,
    overlayFocusDestinations: useTVFocusGuideDestinations(refs, isFocused),
    focusRefs,
    activity,
    noteActivity,
    focusOverlayAction,
    showOverlayWithActivity,
    acceptSelect: useCallback(() => selects.accept(), [selects]),
    /** For buttons whose press the remote may have answered already. */
    runOverlayPressAction: useCallback(
      (action: () => void) => {
        // Off TV the action runs at once and accept() is not called. On TV a false answer drops
        // the press.
        if (!isTV || selects.accept()) action();
      },
      [selects],
    ),
  };
}

export type PlayerOverlayController = ReturnType<typeof usePlayerOverlayController>;

import { useEffect, useState } from 'react';

export interface TvSeekBarOwnerInput {
  showOverlay: boolean;
  overlayFocusActive: boolean;
  cancelPendingSeek(): boolean;
  commitPendingSeek(): boolean;
  /** Keeps the overlay up, and lets no control ask for focus any more. */
  noteNativeFocus(): void;
  noteActivity(): void;
  restoreFocusedOverlayAction(): void;
}

/** Which part of the overlay has the focus: its actions or the seek bar below them. */
export function usePlayerTvSeekBarOwner(input: TvSeekBarOwnerInput) {
  const [seekBarFocused, setSeekBarFocused] = useState(false);
  const [seekBarNode, setSeekBarNode] = useState<number>();
  /** The bar can be reached only from an action, which is where up leads back to. */
  const [overlayControlFocused, setOverlayControlFocused] = useState(false);
  const isFocused = input.showOverlay && input.overlayFocusActive;
  useEffect(() => {
    if (!isFocused) setOverlayControlFocused(false);
  }, [isFocused]);

  return {
    seekBarFocused,
    seekBarNode,
    overlayControlFocused,
    handleTVSeekBarNodeChange: setSeekBarNode,
    handleOverlayControlFocus: () => setOverlayControlFocused(true),
    handleTVSeekBarFocus() {
      setSeekBarFocused(true);
      input.noteNativeFocus();
    },
    handleTVSeekBarBlur: () => setSeekBarFocused(false),
    handleTVSeekBarCommit() {
      input.commitPendingSeek();
      input.noteActivity();
    },
    cancelTVSeekAndRestoreControl() {
      input.cancelPendingSeek();
      input.noteActivity();
      input.restoreFocusedOverlayAction();
    },
  };
}

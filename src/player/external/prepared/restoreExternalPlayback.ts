import type { VLPlayerKitExternalPlaybackHandoff } from '../../../native/playerKit';

export interface ExternalPlaybackRestore {
  /** The request still belongs to the player that is shown. */
  isCurrent(): boolean;
  handoff: VLPlayerKitExternalPlaybackHandoff;
  /** Null: a live stream goes on where it is. */
  positionMs: number | null;
  paused: boolean;
  resume(
    handoff: VLPlayerKitExternalPlaybackHandoff,
    positionMs: number | null,
    paused: boolean,
  ): Promise<unknown>;
  /** Takes a fresh hand-off for a second and last try. */
  transfer?(): Promise<VLPlayerKitExternalPlaybackHandoff>;
  /** Brings the player's screen back. */
  restoreUI?(): Promise<boolean>;
  onUIRestoreFailed?(): void;
}

/** Goes on in the app with what played elsewhere; false when that is no longer wanted or the screen is gone. */
export async function restoreExternalPlayback(restore: ExternalPlaybackRestore): Promise<boolean> {
  const { isCurrent, handoff, positionMs, paused, transfer } = restore;
  if (!isCurrent()) return false;

  if (restore.restoreUI) {
    const isRestored = await restore.restoreUI().catch(() => false);
    if (!isCurrent()) return false;
    if (!isRestored) {
      restore.onUIRestoreFailed?.();
      return false;
    }
  }

  try {
    await restore.resume(handoff, positionMs, paused);
  } catch (error) {
    if (!isCurrent()) return false;
    if (!transfer) throw error;
    const freshHandoff = await transfer();
    if (!isCurrent()) return false;
    await restore.resume(freshHandoff, positionMs, paused);
  }
  return isCurrent();
}

/** Milliseconds after the return from the player: a TV mounts its list late and may take the focus back. */
export function getPlayerReturnFocusRestoreDelays(isTV: boolean): number[] {
  return isTV ? [120, 300, 700, 1200, 1800, 2600] : [300];
}

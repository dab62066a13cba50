import type { TvContentSurfaceHandle } from '../../../tv/focus/TvContentSurfaceHandle';

export type HomeContentFocusTarget = 'primaryContent' | 'restoreReturnTarget';

type Handle = TvContentSurfaceHandle | null | undefined;

/** An open menu or drawer of the tab keeps the focus. */
export const isHomeContentBlocked = (handle: Handle): boolean =>
  handle?.isModalOpen?.() === true || handle?.isCategoryDrawerOpen?.() === true;

/** Whether the tab has taken the focus. */
export function focusHomeContent(handle: Handle, target: HomeContentFocusTarget): boolean {
  if (isHomeContentBlocked(handle)) return false;
  const focus =
    target === 'restoreReturnTarget' && handle?.restoreReturnTarget
      ? handle.restoreReturnTarget
      : handle?.focusPrimaryContent;
  return focus?.() === true;
}

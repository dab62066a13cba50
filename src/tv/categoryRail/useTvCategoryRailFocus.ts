/*
 * Brings TV focus into the rail when navigation becomes active, and to a neighbouring row when the
 * focused one disappears. An entry gets a generation from the session, waits one frame, then
 * scrolls to the row and asks for focus; the row's own report through `markRowFocused` completes
 * it. That report also stores the index from which the second effect picks a replacement.
 */
import { useEffect, useMemo, useRef, useState } from 'react';
import { isTV } from '../../core/device/runtimePlatform';
import { clock } from '../../native/clock';
import { isFocusNowhere } from '../../ui/ui';
import { recordTvFocusDiagnosticFocus, useTvFocusDiagnosticInput } from '../diagnostics/tvFocusDiagnostics';
import { requestTvFocus } from '../focusReturn/focusTvTargetAfterScroll';
import { useTVFocusableRefMap } from '../focusReturn/useTVFocusableRefMap';
import { useNewest } from '../useNewest';
import { createTvCategoryEntryFocusSession } from './createTvCategoryEntryFocusSession';

export interface TvCategoryRailFocusOptions {
  titles: readonly string[];
  /** The rail is where the remote acts; each time it becomes so, focus enters once. */
  navigationActive: boolean;
  initialFocusKey: string | null | undefined;
  /** From row to row, and before the first one. */
  rowPitch: number;
  paddingTop: number;
  scrollToOffset(offset: number): void;
  diagnosticSurface: string;
}

export function useTvCategoryRailFocus(options: TvCategoryRailFocusOptions) {
  // Effects and callbacks read the options through this, so new titles or a new scroll function
  // don't start another entry.
  const newest = useNewest(options);
  const { refs, getRefCallback } = useTVFocusableRefMap();
  const [session] = useState(createTvCategoryEntryFocusSession);
  const isEntering = useRef(false);
  const { navigationActive } = options;
  useTvFocusDiagnosticInput(isTV && navigationActive);

  useEffect(() => {
    // The flag below is cleared before the checks, so an entry that is turned down can't label a
    // later focus as `category-entry`.
    const generation = session.updateNavigation(navigationActive);
    const entryTitle = newest.current.initialFocusKey;
    isEntering.current = false;
    if (!isTV || generation === null || !entryTitle || !session.request(generation)) return;
    isEntering.current = true;
    // The rows of a drawer that has just opened exist only in the next frame.
    return clock.nextFrame(() => {
      // Read inside the frame, so position and offset fit the rows as they are by then. With a
      // padding of 12, a pitch of 60 and position 3 the offset is 12 + 180 = 192.
      const { titles, rowPitch, paddingTop, scrollToOffset } = newest.current;
      const position = titles.indexOf(entryTitle);
      const row = refs.get(entryTitle);
      if (!session.isPending(generation) || position < 0 || !row) return;
      scrollToOffset(Math.max(0, paddingTop + position * rowPitch));
      requestTvFocus(row);
    });
  }, [session, refs, navigationActive]);
  // Ends the navigation on unmount, when the effect above no longer gets a false value to pass on.
  useEffect(() => () => void session.updateNavigation(false), [session]);

  const lastIndex = useRef<number | null>(null);
  // Once the rail is left, a change in its titles must not pull focus back into it.
  useEffect(() => {
    if (!navigationActive) lastIndex.current = null;
  }, [navigationActive]);
  const titleCount = options.titles.length;
  useEffect(() => {
    // The category that had the focus has been hidden: the one in its place gets it.
    if (!isTV || lastIndex.current === null || !isFocusNowhere()) return;
    // If index 4 of five titles had focus and four remain, min(4, 3) picks the new last row. An
    // empty list gives index -1, hence no title and no request.
    const title = newest.current.titles[Math.min(lastIndex.current, titleCount - 1)];
    const row = title === undefined ? undefined : refs.get(title);
    if (row) requestTvFocus(row);
  }, [refs, titleCount]);

  return useMemo(
    () => ({
      getRowRef: getRefCallback,
      markRowFocused(index: number) {
        // Must run before the flag is cleared below, because the flag decides the source.
        recordTvFocusDiagnosticFocus({
          surface: newest.current.diagnosticSurface,
          index,
          itemCount: newest.current.titles.length,
          step: 1,
          source: isEntering.current ? 'category-entry' : 'native',
        });
        lastIndex.current = index;
        session.accept();
        isEntering.current = false;
      },
    }),
    [session, getRefCallback],
  );
}

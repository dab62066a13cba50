import { useEffect, useEffectEvent, useState } from 'react';
import { isTV } from '../../core/device/runtimePlatform';
import { recordTvFocusDiagnosticFocus } from '../focus/tvFocusDiagnostics';
import { useTvVirtualizedFocusController } from '../focus/useTvVirtualizedFocusController';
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

/** Gives the reference of each row. */
export function useTvCategoryRailFocus(options: TvCategoryRailFocusOptions) {
  const { titles, navigationActive, initialFocusKey, rowPitch, paddingTop } = options;
  const [session] = useState(createTvCategoryEntryFocusSession);
  const owner = useTvVirtualizedFocusController({
    enabled: isTV && navigationActive,
    itemKeys: titles,
    // All rows are there.
    directionalHandlingPolicy: 'disabled',
    onTargetKey: ({ targetIndex }) => options.scrollToOffset(paddingTop + targetIndex * rowPitch),
    onItemFocus(title, source) {
      session.accept();
      recordTvFocusDiagnosticFocus({
        surface: options.diagnosticSurface,
        index: titles.indexOf(title),
        itemCount: titles.length,
        step: 1,
        source: source === 'page' ? 'category-entry' : source,
      });
    },
  });
  const enter = useEffectEvent((generation: number) => {
    if (!isTV || !initialFocusKey || !titles.includes(initialFocusKey)) return;
    // One that was hidden just now may go before it has the focus.
    const index = titles.indexOf(initialFocusKey);
    if (session.request(generation)) owner.want({ key: initialFocusKey, index });
  });
  useEffect(() => {
    const generation = session.updateNavigation(navigationActive);
    if (generation !== null) enter(generation);
  }, [session, navigationActive]);
  useEffect(() => () => void session.updateNavigation(false), [session]);
  return owner.getItemRef;
}

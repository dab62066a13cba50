import { useCallback, useMemo } from 'react';
import { isTV } from '../../../core/device/runtimePlatform';
import { useFocusEffect } from '../../../ui/ui';
import type { GuideView } from './GuideView';

/**
 * What a finger, a mouse or two fingers on the pad of a laptop do in the guide is use, as keys are. By touch no row has the
 * focus: whoever sees the guide is in it.
 */
export function useHandOnGuide(view: GuideView) {
  useFocusEffect(
    useCallback(() => {
      if (isTV) return;
      view.enterRow();
      return () => view.leaveRow([]);
    }, [view]),
  );
  return useMemo(() => ({ onPointerDown: () => view.use(), onWheel: () => view.use() }), [view]);
}

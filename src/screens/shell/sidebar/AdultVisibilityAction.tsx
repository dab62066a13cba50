import { useCallback } from 'react';
import { isTV } from '../../../core/device/runtimePlatform';
import { focusTvTargetAfterScroll } from '../../../tv/focus/focusTvTargetAfterScroll';
import { getTvFocusMemory } from '../../../tv/focus/TvFocusMemory';
import { type TvElement, useFocusEffect } from '../../../ui/ui';
import { ADULT_VISIBILITY_FOCUS_KEY } from '../adultVisibilityFocusKey';
import { useAdultVisibilityAction } from '../useAdultVisibilityAction';
import { TVSidebarItem } from './TVSidebarItem';
import type { SidebarEntryProps } from './useSidebarFocus';

export interface AdultVisibilityActionProps extends SidebarEntryProps {
  entries: ReadonlyMap<string, TvElement>;
  showLabel: boolean;
  disabled: boolean;
}

const isAwaited = () => getTvFocusMemory().restoreFocusTarget === ADULT_VISIBILITY_FOCUS_KEY;

/** Takes the focus back when the PIN screen closes, unless something else has been asked for meanwhile. */
export function AdultVisibilityAction(props: AdultVisibilityActionProps) {
  const { entries, showLabel, disabled, ...entry } = props;
  useFocusEffect(
    useCallback(() => {
      if (disabled || !isAwaited()) return;
      return focusTvTargetAfterScroll({
        targetRef: () => entries.get(ADULT_VISIBILITY_FOCUS_KEY),
        isTV,
        owner: { token: ADULT_VISIBILITY_FOCUS_KEY, isCurrent: isAwaited },
      });
    }, [disabled, entries]),
  );
  return (
    <TVSidebarItem
      {...entry}
      {...useAdultVisibilityAction()}
      accessibilityRole="button"
      isTVFocusDisabled={disabled}
      showLabel={showLabel}
      testID="home-adult-visibility"
    />
  );
}

import { useEffect, useRef, useState } from 'react';
import { isAndroidTV, isTV } from '../../../core/device/runtimePlatform';
import type { HomeTabId } from '../../../core/routeParams';
import { clock } from '../../../native/clock';
import { focusTvTargetAfterScroll, requestTvFocus } from '../../../tv/focus/focusTvTargetAfterScroll';
import { rememberTvRestoreFocusTarget } from '../../../tv/focus/rememberTvFocus';
import { getTvFocusMemory } from '../../../tv/focus/TvFocusMemory';
import { useTVFocusableRefMap } from '../../../tv/focus/useTVFocusableRefMap';
import { useTVPreferredFocusKey } from '../../../tv/focus/useTVPreferredFocusKey';
import { useTvFocusNodeRefs } from '../../../tv/tiles/useTvFocusNodeRefs';
import { ADULT_VISIBILITY_FOCUS_KEY } from '../adultVisibilityFocusKey';

export const PROVIDER_SWITCH_KEY = 'provider-picker';

export interface SidebarFocusOptions {
  activeTab: HomeTabId;
  isSidebarExpanded: boolean;
  suspendSidebarFocus: boolean;
  /** 0: none so far. */
  sidebarFocusRequestKey: number;
  onSidebarFocus(): void;
  onSidebarBlur(): void;
}

// Far apart on a large screen: what lies in the content would be nearer to either.
const AROUND_GAP = [ADULT_VISIBILITY_FOCUS_KEY, PROVIDER_SWITCH_KEY];

// The entries have their labels, and with them their places, by then.
const REQUEST_DELAY_MS = 100;
const PICKER_RETURN_DELAYS_MS = isAndroidTV ? [100, 250] : [0];

/** Which entry of the sidebar has focus, and how focus comes back to one. */
export function useSidebarFocus(options: SidebarFocusOptions) {
  const { activeTab, isSidebarExpanded, suspendSidebarFocus, sidebarFocusRequestKey } = options;
  const { nodeByKey, refCallbacks } = useTvFocusNodeRefs(AROUND_GAP);
  const { refs, getRefCallback } = useTVFocusableRefMap(refCallbacks);
  const [focusedKey, setFocusedKey] = useState<string | null>(null);
  const [satisfiedRequest, setSatisfiedRequest] = useState(0);
  const servedRequest = useRef(0);
  const stopPickerReturn = useRef(() => {});
  useEffect(() => () => stopPickerReturn.current(), []);

  const activeKey = `tab:${activeTab}`;
  const isAwaited =
    isSidebarExpanded && sidebarFocusRequestKey > 0 && sidebarFocusRequestKey !== satisfiedRequest;
  const preferred = useTVPreferredFocusKey(
    isAwaited ? `request:${sidebarFocusRequestKey}:${activeKey}` : null,
  );
  useEffect(() => {
    if (!isAwaited || suspendSidebarFocus || servedRequest.current === sidebarFocusRequestKey) return;
    servedRequest.current = sidebarFocusRequestKey;
    return clock.setTimer(() => {
      const entry = refs.get(activeKey);
      entry?.focus?.();
      requestTvFocus(entry);
    }, REQUEST_DELAY_MS);
  }, [refs, activeKey, isAwaited, suspendSidebarFocus, sidebarFocusRequestKey]);

  const gainFocus = (key: string) => {
    const memory = getTvFocusMemory();
    if (memory.restoreFocusTarget === ADULT_VISIBILITY_FOCUS_KEY) rememberTvRestoreFocusTarget(memory);
    stopPickerReturn.current();
    setSatisfiedRequest(sidebarFocusRequestKey);
    setFocusedKey(key);
    options.onSidebarFocus();
  };
  const loseFocus = (key: string) => {
    setFocusedKey((current) => (current === key ? null : current));
    options.onSidebarBlur();
  };
  return {
    /** What each entry of the sidebar is given. */
    entryProps: (key: string) => ({
      ref: getRefCallback(key),
      isFocused: focusedKey === key,
      hasTVPreferredFocus: preferred !== null && key === activeKey,
      nextFocusDown: key === ADULT_VISIBILITY_FOCUS_KEY ? nodeByKey.get(PROVIDER_SWITCH_KEY) : undefined,
      nextFocusUp: key === PROVIDER_SWITCH_KEY ? nodeByKey.get(ADULT_VISIBILITY_FOCUS_KEY) : undefined,
      onFocus: () => gainFocus(key),
      onBlur: () => loseFocus(key),
    }),
    returnToProviderSwitch() {
      stopPickerReturn.current();
      stopPickerReturn.current = focusTvTargetAfterScroll({
        targetRef: () => refs.get(PROVIDER_SWITCH_KEY),
        isTV,
        delays: PICKER_RETURN_DELAYS_MS,
        setPreferredFocus: false,
      });
    },
    stopPickerReturn: () => stopPickerReturn.current(),
    /** The mounted entries by key. */
    entries: refs,
  };
}

export type SidebarEntryProps = ReturnType<ReturnType<typeof useSidebarFocus>['entryProps']>;

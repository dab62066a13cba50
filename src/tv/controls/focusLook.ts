import { isAndroidTV } from '../../core/runtimePlatform';
import { focus } from '../../core/theme/designTokens';
import type { ViewStyle } from '../../native/ui';
import { focusHalo } from '../surface/focusHalo';
import { glowStyle } from '../surface/glowStyle';

interface FocusLook {
  focused: boolean;
  isMotionReduced: boolean;
  accent: string;
  /** The element shows its focus in a way of its own; only its size changes here. */
  noRing?: boolean;
}

/** What focus adds to a button or card. */
export function buildFocusStyle({ focused, isMotionReduced, accent, noRing }: FocusLook): ViewStyle {
  if (!focused) return {};
  return {
    ...(!noRing && { ...focusHalo, borderColor: accent }),
    ...(!noRing && !isAndroidTV && glowStyle(accent, focus.glow)),
    ...(!isMotionReduced && !isAndroidTV && { transform: [{ scale: focus.scale }] }),
  };
}

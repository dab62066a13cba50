import { colors } from '../../core/theme/colors';
import type { ViewStyle } from '../../ui/ui';

/** The soft outer half of the focus ring, to be found from across the room. It takes no room. */
export const focusHalo: ViewStyle = {
  outlineColor: colors.accentRing,
  outlineStyle: 'solid',
  outlineWidth: 3,
};

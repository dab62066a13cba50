import type { ViewStyle } from 'react-native';

/** How far the outline of a focused element reaches beyond it: what scrolls or clips leaves it this room. */
export const FOCUS_OUTLINE_REACH = 5;

const WIDTH = 3;

/** The outline of whatever has the remote's focus, everywhere. It takes no room, and lies over its neighbours. */
export const focusOutline = (color: string) =>
  ({
    outlineColor: color,
    outlineOffset: FOCUS_OUTLINE_REACH - WIDTH,
    outlineStyle: 'solid',
    outlineWidth: WIDTH,
    zIndex: 10,
  }) satisfies ViewStyle;

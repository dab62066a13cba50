/** A font size with its line height. */
export const textSize = (fontSize: number, leading = 5) => ({ fontSize, lineHeight: fontSize + leading });

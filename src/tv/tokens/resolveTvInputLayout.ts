const positive = (value: number | undefined, fallback: number): number =>
  value !== undefined && Number.isFinite(value) ? Math.max(0, value) : fallback;

/** Where the one line of a text field stands in its slot, which keeps its height while the field is edited. */
export function resolveTvInputLayout(options: {
  slotHeight: number;
  lineHeight: number;
  fontScale?: number;
  maxFontSizeMultiplier?: number;
}) {
  const slotHeight = positive(options.slotHeight, 0);
  const fontScale = positive(options.fontScale, 1);
  const limit = positive(options.maxFontSizeMultiplier, fontScale);
  const scaledLineHeight = positive(options.lineHeight, 0) * Math.min(fontScale, limit);
  const verticalInsets = Math.max(0, slotHeight - scaledLineHeight);
  const textTop = verticalInsets / 2;
  return {
    inputTop: 0,
    inputBottom: slotHeight,
    inputHeight: slotHeight,
    displayHeight: slotHeight,
    editingHeight: slotHeight,
    scaledLineHeight,
    verticalInsets,
    textTop,
    textBottom: textTop + scaledLineHeight,
  };
}

const CHIP_MARGIN = 12;
const CUE_THRESHOLD = 8;

export interface TabRowScroll {
  offset: number;
  /** 0 until it is known. */
  visibleWidth: number;
  contentWidth: number;
}

/** Which ends of the row have more to show. */
export function resolveTabRowCues({ offset, visibleWidth, contentWidth }: TabRowScroll) {
  const canScroll = contentWidth > visibleWidth + 6;
  return {
    left: canScroll && offset > CUE_THRESHOLD,
    right: canScroll && offset < contentWidth - visibleWidth - CUE_THRESHOLD,
  };
}

/** Where the row has to scroll to for a chip to be in view; `null` when it is. */
export function resolveTabRowOffset(
  { offset, visibleWidth }: Omit<TabRowScroll, 'contentWidth'>,
  chip: { x: number; width: number },
): number | null {
  const end = chip.x + chip.width;
  if (chip.x < offset + CHIP_MARGIN) return Math.max(0, chip.x - CHIP_MARGIN);
  if (end > offset + visibleWidth - CHIP_MARGIN) return Math.max(0, end - visibleWidth + CHIP_MARGIN);
  return null;
}

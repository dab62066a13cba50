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

/** Where the row has to scroll to for a tab to be in view, with a little of its neighbours; `null` when it is. */
export function resolveTabRowOffset(
  { offset, visibleWidth }: Omit<TabRowScroll, 'contentWidth'>,
  tab: { x: number; width: number },
  margin: number,
): number | null {
  const end = tab.x + tab.width;
  if (tab.x < offset + margin) return Math.max(0, tab.x - margin);
  if (end > offset + visibleWidth - margin) return Math.max(0, end - visibleWidth + margin);
  return null;
}

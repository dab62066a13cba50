/** The `scrollPadding` of a scroller: how far from its edges it brings what has focus. */
export function roomAtEdges(scroller: HTMLElement, horizontal: boolean): [start: number, end: number] {
  const style = getComputedStyle(scroller);
  const read = (length: string) => Number.parseFloat(length) || 0;
  return horizontal
    ? [read(style.scrollPaddingLeft), read(style.scrollPaddingRight)]
    : [read(style.scrollPaddingTop), read(style.scrollPaddingBottom)];
}

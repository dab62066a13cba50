/** Lengths are layout units; what is not a number above 0 counts as 0. */
export interface ControlBarLayoutInput {
  viewportWidth: number;
  safeInsetLeft: number;
  safeInsetRight: number;
  outerGutter: number;
  /** The times beside the seek bar stay free above, too. */
  timelineLabelReserve: number;
  horizontalTimelineGap: number;
  infoBarHeight: number;
  minimumVerticalGap: number;
  /** How far the focus ring reaches beyond a button. */
  controlVisualOverflow: number;
  actionCount: number;
  actionWidth: number;
  actionGap: number;
  contentPadding: number;
}

export interface ControlBarLayout {
  horizontalInset: number;
  maxWidth: number;
  requiresHorizontalScroller: boolean;
  controlBarBottom: number;
}

const sane = (value: number) => (Number.isFinite(value) && value > 0 ? value : 0);

/** Where the row of actions stands, and whether all of them fit. */
export function resolvePlayerControlBarLayout(input: ControlBarLayoutInput): ControlBarLayout {
  const length = (name: keyof ControlBarLayoutInput) => sane(input[name]);
  const horizontalInset =
    Math.max(length('safeInsetLeft'), length('safeInsetRight')) +
    length('outerGutter') +
    length('timelineLabelReserve') +
    length('horizontalTimelineGap');
  const availableWidth = Math.max(0, length('viewportWidth') - 2 * horizontalInset);
  const actions = Math.floor(length('actionCount'));
  const total = actions * (length('actionWidth') + length('actionGap')) + 2 * length('contentPadding');
  return {
    horizontalInset,
    maxWidth: Math.min(availableWidth, total),
    requiresHorizontalScroller: total > availableWidth,
    controlBarBottom:
      length('infoBarHeight') + length('minimumVerticalGap') + length('controlVisualOverflow'),
  };
}

/** Brings an action to the middle of the row, as far as the row goes. */
export function resolvePlayerControlBarScrollOffset(input: {
  viewportWidth: number;
  contentWidth: number;
  focusedIndex: number;
  actionWidth: number;
  actionGap: number;
  focusPadding: number;
}): number {
  const { viewportWidth, contentWidth, focusedIndex, actionWidth, actionGap, focusPadding } = input;
  const pitch = sane(actionWidth) + sane(actionGap);
  const middle =
    sane(focusPadding) + sane(actionGap) + Math.floor(sane(focusedIndex)) * pitch + sane(actionWidth) / 2;
  const furthest = Math.max(0, sane(contentWidth) - sane(viewportWidth));
  return Math.min(furthest, Math.max(0, middle - sane(viewportWidth) / 2));
}

import type { FocusNode } from './FocusNode';
import type { FocusTreeNode } from './focusTree';
import type { Rect } from './rect';

/** One view as the search sees it, at the place where it stands now. */
export function toTreeNode({ tag, root, props, lastFocused }: FocusNode, rect: Rect): FocusTreeNode {
  const { guide } = props;
  return {
    tag,
    parent: null,
    root,
    rect,
    focusable: props.focusable === true,
    preferred: props.preferred === true,
    links: props.links ?? null,
    guide: guide
      ? {
          autoFocus: guide.autoFocus,
          destinations: guide.destinations(),
          traps: guide.traps,
          lastFocused,
        }
      : null,
    scroller: props.scroller ?? null,
  };
}

import type { TvFocusProps } from '../../ui/ui';

type FocusLinks = Pick<TvFocusProps, 'nextFocusLeft' | 'nextFocusRight' | 'nextFocusUp' | 'nextFocusDown'>;

/** The neighbours of one action. The row is left only where something lies above or below. */
export function buildPlayerOverlayFocusTargets(
  actionKeys: readonly string[],
  nodeByKey: ReadonlyMap<string, number>,
  key: string,
  { isOpenAbove, downNode }: { isOpenAbove: boolean; downNode: number | undefined },
): FocusLinks {
  const place = actionKeys.indexOf(key);
  const own = nodeByKey.get(key);
  if (place < 0 || own === undefined) return {};
  const nodeAt = (index: number) => nodeByKey.get(actionKeys[index] ?? key) ?? own;
  return {
    nextFocusLeft: nodeAt(place - 1),
    nextFocusRight: nodeAt(place + 1),
    nextFocusUp: isOpenAbove ? undefined : own,
    nextFocusDown: downNode ?? own,
  };
}

import { createPublishedValue } from '../../core/publishedValue';
import type { Off } from '../../native/off';

/** By the id of a channel: how many wait for what is on there. */
const waits = createPublishedValue<ReadonlyMap<string, number>>(new Map());

function count(channelIds: readonly string[], change: 1 | -1): void {
  if (channelIds.length === 0) return;
  const next = new Map(waits.get());
  for (const id of channelIds) {
    const left = (next.get(id) ?? 0) + change;
    if (left > 0) next.set(id, left);
    else next.delete(id);
  }
  waits.set(next);
}

/** Until the returned function is called, what is on there may come at any moment. */
export function awaitGuides(channelIds: readonly string[]): Off {
  let isOver = false;
  count(channelIds, 1);
  return () => {
    if (!isOver) count(channelIds, -1);
    isOver = true;
  };
}

export const isGuideAwaited = (channelId: string): boolean => waits.get().has(channelId);
export const followAwaitedGuides = waits.subscribe;

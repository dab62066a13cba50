/*
 * Keeps a user's order usable while the keys it refers to come and go, and works out single moves
 * within it. The merges and moves return new arrays and leave their arguments alone.
 */
import { eachInTurns } from '../../core/timing/eachInTurns';

export type OrderDirection = 'up' | 'down' | 'start' | 'end';

/**
 * An undefined order equals nothing, not even an empty one.
 */
export function isSameOrder(a: readonly string[] | undefined, b: readonly string[]): boolean {
  return a?.length === b.length && b.every((key, index) => key === a[index]);
}

/** The user's order of what still exists, followed by everything new in the provider's order. */
export function mergeStoredOrder(stored: readonly string[], current: readonly string[]): string[] {
  const existing = new Set(current);
  const kept = new Set(stored.filter((key) => existing.has(key)));
  return [...kept, ...current.filter((key) => !kept.has(key))];
}

/** The same for a list that may be huge: keys and drawing go on meanwhile. */
export async function mergeHugeStoredOrder(
  stored: readonly string[],
  current: readonly string[],
): Promise<string[]> {
  const order: string[] = [];
  const left = new Set<string>();
  await eachInTurns(current, (key) => left.add(key));
  // `delete` succeeds only the first time for a key in `current`, which skips both repeats and
  // keys that are gone. So `left` must be filled first, and `stored` placed before `current`.
  const place = (key: string) => left.delete(key) && order.push(key);
  await eachInTurns(stored, place);
  await eachInTurns(current, place);
  return order;
}

/** Before `null` is the end. */
export function moveKeyBefore(order: readonly string[], key: string, beforeKey: string | null): string[] {
  const isPossible =
    order.includes(key) && key !== beforeKey && (beforeKey === null || order.includes(beforeKey));
  if (!isPossible) return [...order];
  const moved = order.filter((other) => other !== key);
  // The target's index is looked up after the key is taken out, since removal shifts what follows.
  moved.splice(beforeKey === null ? moved.length : moved.indexOf(beforeKey), 0, key);
  return moved;
}

export function moveKeyInOrder(order: readonly string[], key: string, direction: OrderDirection): string[] {
  const index = order.indexOf(key);
  const last = order.length - 1;
  const targets = { up: Math.max(0, index - 1), down: Math.min(last, index + 1), start: 0, end: last };
  const target = targets[direction] ?? index;
  if (index < 0 || target === index) return [...order];
  // A move down goes before the key after the target: in a, b, c, moving a down puts it before c,
  // giving b, a, c. Past the last key this is `null`, the end.
  return moveKeyBefore(order, key, order[target < index ? target : target + 1] ?? null);
}

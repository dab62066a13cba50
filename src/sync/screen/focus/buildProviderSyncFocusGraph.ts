/*
 * Turns the list of keys that can take focus now into a map of where each direction leads. Each
 * key is first linked as one column, where left and right stay put; the keypad keys are then
 * linked again as a grid. The order matters, since the grid takes its outer neighbours from the
 * column links.
 */
import type { Direction } from '../../../ui/ui';
import type { ProviderSyncFocusKey } from './buildProviderSyncFocusOrder';

export type ProviderSyncFocusGraph = Partial<
  Record<ProviderSyncFocusKey, Record<Direction, ProviderSyncFocusKey>>
>;

const KEYPAD: readonly ProviderSyncFocusKey[][] = [
  ['pair-digit-1', 'pair-digit-2', 'pair-digit-3'],
  ['pair-digit-4', 'pair-digit-5', 'pair-digit-6'],
  ['pair-digit-7', 'pair-digit-8', 'pair-digit-9'],
  ['pair-backspace', 'pair-digit-0', 'pair-approve'],
];

/** Where the direction keys lead: through one column, with the keypad as a grid in it. */
export function buildProviderSyncFocusGraph(order: readonly ProviderSyncFocusKey[]): ProviderSyncFocusGraph {
  const graph: ProviderSyncFocusGraph = {};
  for (const [index, key] of order.entries())
    graph[key] = { up: order[index - 1] ?? key, down: order[index + 1] ?? key, left: key, right: key };

  // Keys that are not in the order drop out, and a row left without keys goes too, so no link
  // leads to a missing key.
  const rows = KEYPAD.map((row) => row.filter((key) => order.includes(key))).filter(({ length }) => length);
  const [first] = rows.flat();
  const last = rows.flat().at(-1);
  // Read before the loop below replaces these links: above the keypad is usually the field, and
  // below it what follows the last key.
  const above = first && graph[first]?.up;
  const below = last && graph[last]?.down;
  for (const [line, row] of rows.entries()) {
    for (const [column, key] of row.entries()) {
      // A shorter row answers with its last key: without pair-approve, down from 9 (column 2)
      // gives 0.
      const nearestIn = (other: ProviderSyncFocusKey[] | undefined) => other?.[column] ?? other?.at(-1);
      graph[key] = {
        up: nearestIn(rows[line - 1]) ?? above ?? key,
        down: nearestIn(rows[line + 1]) ?? below ?? key,
        left: row[column - 1] ?? key,
        right: row[column + 1] ?? key,
      };
    }
  }
  // The column would lead from the field to 1; the middle of the top row is taken instead.
  const field = graph['pair-input'];
  if (field && graph['pair-digit-2']) field.down = 'pair-digit-2';
  return graph;
}

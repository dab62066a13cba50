import { clock } from '../../native/clock';

const TURN_MS = 8;
const ITEMS_BETWEEN_LOOKS = 500;

/** Works through a long list and gives way to keys and drawing after each turn. */
export async function eachInTurns<T>(
  items: Iterable<T>,
  work: (item: T) => void,
  itemsBetweenLooks = ITEMS_BETWEEN_LOOKS,
): Promise<void> {
  let turnEnds = clock.monotonicNow() + TURN_MS;
  let worked = 0;
  for (const item of items) {
    work(item);
    worked += 1;
    if (worked % itemsBetweenLooks !== 0 || clock.monotonicNow() < turnEnds) continue;
    await clock.yieldToUi();
    turnEnds = clock.monotonicNow() + TURN_MS;
  }
}

import { clock } from '../../native/clock';
import type { Off } from '../../native/off';

/** A screen that has not moved for so long rests. */
const REST_MS = 150;
const BETWEEN_MS = 50;

const waiting = new Set<() => void>();
let movedAt = Number.NEGATIVE_INFINITY;
let isServing = false;

let isWatching = false;

function watchMoves(): void {
  if (isWatching) return;
  isWatching = true;
  const remember = () => {
    movedAt = clock.monotonicNow();
  };
  document.addEventListener('scroll', remember, { capture: true, passive: true });
}

const isMoving = () => clock.monotonicNow() - movedAt < REST_MS;

function serve(): void {
  isServing = false;
  const turn = isMoving() ? [...waiting].slice(-1) : [...waiting];
  for (const begin of turn) {
    waiting.delete(begin);
    begin();
  }
  if (waiting.size > 0) serveLater();
}

function serveLater(): void {
  if (isServing) return;
  isServing = true;
  clock.setTimer(serve, BETWEEN_MS);
}

/**
 * Begins to load a picture: at once while the screen rests, a few at a time, the newest first, while it moves. Each one
 * that only flies by costs the browser memory, and to free that of hundreds holds up the screen for a fifth of a second.
 */
export function beginPicture(begin: () => void): Off {
  watchMoves();
  if (!isMoving()) {
    begin();
    return () => {};
  }
  waiting.add(begin);
  serveLater();
  return () => waiting.delete(begin);
}

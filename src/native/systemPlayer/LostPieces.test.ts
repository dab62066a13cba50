import { beforeEach, expect, test, vi } from 'vitest';
import { LostPieces } from './LostPieces';

const DRY = 2;
const HAS_MORE = 3;
vi.stubGlobal('HTMLMediaElement', { HAVE_FUTURE_DATA: HAS_MORE });

let element: EventTarget & { currentTime: number; readyState: number };
let pieces: LostPieces;
beforeEach(() => {
  element = Object.assign(new EventTarget(), { currentTime: 8, readyState: HAS_MORE });
  pieces = new LostPieces(element as HTMLMediaElement, new AbortController().signal);
});

/** The server has no piece that begins there; each has four seconds. */
const miss = (start: number, code = 404) =>
  pieces.note({ frag: { start, end: start + 4 }, response: { code, url: '' } });
function playTo(second: number): void {
  Object.assign(element, { currentTime: second, readyState: DRY });
  element.dispatchEvent(new Event('waiting'));
}

test('a film goes on behind a lost piece when all before it has been played', () => {
  expect([miss(20), miss(20), miss(20)]).toEqual([true, true, true]);
  expect(element.currentTime).toBe(8);
  playTo(19.9);
  expect(element.currentTime).toBe(24);
  // Some time later there is another one.
  for (let question = 0; question < 3; question++) miss(60.02, 410);
  playTo(60);
  expect(element.currentTime).toBeCloseTo(64, 1);
});

test('it waits for a piece that its server may find again', () => {
  miss(20);
  miss(20);
  playTo(20);
  expect(element.currentTime).toBe(20);
  miss(20);
  expect(element.currentTime).toBe(24);
});

test('where the next piece is gone as well, the film has broken off', () => {
  for (let question = 0; question < 3; question++) miss(20);
  playTo(20);
  expect([miss(24), miss(24, 503)]).toEqual([false, false]);
});

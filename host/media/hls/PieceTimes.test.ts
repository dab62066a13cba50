/*
 * Checks how pieces of a playlist are given places on one timeline although their clocks differ. A
 * helper plays the converter: it marks a playlist, reads the marks back from the addresses and
 * notes each piece in turn. The object that keeps the times can be handed on, which lets a live
 * stream continue over several playlists.
 */
import { expect, test } from 'vitest';
import { CLOCK, CLOCK_RANGE } from '../transport/readTime';
import { markPieces, readMark } from './markPieces';
import { PieceTimes } from './PieceTimes';

const playlist = (...lines: string[]) => ['#EXTM3U', ...lines].join('\n');
const piece = (name: string, seconds = 6) => [`#EXTINF:${seconds},`, name];
const ADVERTISING = '#EXT-X-DISCONTINUITY';

/** Lets a converter read the pieces; `times` has what the clock of each shows, in seconds. */
function read(text: string, times: Record<string, number>, reached = new PieceTimes()) {
  // In a playlist the lines without a hash are the addresses.
  const marked = markPieces(text).match(/^[^#].*$/gm) ?? [];
  const places = marked.map((address) => {
    const { pathname, searchParams } = new URL(address, 'http://relay');
    const time = times[pathname.slice(1)];
    return reached.note(time === undefined ? undefined : time * CLOCK, readMark(searchParams)!);
  });
  // Rounded, so that a clock which is slightly off, such as 106.02 after 100, still gives 6.
  return { places: places.map(Math.round), reached };
}

// A known clock places a piece by its time, an unknown one at the end of what came before. In the
// third case the clock moves 9 seconds a piece, so e is at 36; the spot has a new clock and
// follows at 46.
test.each([
  ['one clock', playlist(...piece('a'), ...piece('b'), '#EXT-X-ENDLIST'), { a: 100, b: 106.02 }, [0, 6]],
  [
    'advertising that is repeated',
    playlist(
      ...piece('a'),
      ...[ADVERTISING, ...piece('spot', 4), ADVERTISING, ...piece('spot', 4)],
      ...[ADVERTISING, ...piece('b'), '#EXT-X-ENDLIST'],
    ),
    { a: 100, spot: 10, b: 106 },
    [0, 6, 10, 14],
  ],
  [
    'several clocks and lengths in whole seconds',
    playlist(
      ...['a', 'b', 'c', 'd', 'e'].flatMap((name) => piece(name, 10)),
      ...[ADVERTISING, ...piece('spot', 10), ADVERTISING, ...piece('f', 10), '#EXT-X-ENDLIST'],
    ),
    { a: 100, b: 109, c: 118, d: 127, e: 136, spot: 10, f: 145 },
    // The last piece of a clock is as long as the playlist says.
    [0, 9, 18, 27, 36, 46, 56],
  ],
  [
    'a clock that begins anew by itself',
    playlist(...piece('a'), ...piece('b'), '#EXT-X-ENDLIST'),
    { a: CLOCK_RANGE / CLOCK - 3, b: 3 },
    [0, 6],
  ],
])('the pieces of a film with %s have their places', (_, text, times, places) => {
  expect(read(text, times).places).toEqual(places);
});

test('live pieces go on where the last ones were, and texts find them', () => {
  const numbered = (clock: number) => `#EXT-X-DISCONTINUITY-SEQUENCE:${clock}`;
  const times = { a: 100, b: 106, spot: 10, c: 112 };
  const { places, reached } = read(playlist(numbered(7), ...piece('a'), ...piece('b')), times);
  expect(places).toEqual([0, 6]);
  const next = playlist(numbered(7), ADVERTISING, ...piece('spot', 4), ADVERTISING, ...piece('c'));
  // The earlier readings end at 12, where the spot begins; its four seconds put c at 16.
  expect(read(next, times, reached).places).toEqual([12, 16]);
  // The last piece of clock 7 was at 6 and showed 106, so 113 is 13. On clock 9, c was at 16 and
  // showed 112, so the same 113 is 17.
  const found = [7, 8, 9].map((clock) => reached.placeOf((clock === 8 ? 12 : 113) * CLOCK, clock));
  // Behind the advertising it is four seconds later.
  expect(found.map(Math.round)).toEqual([13, 14, 17]);
  expect([reached.knows(8), reached.knows(10)]).toEqual([true, false]);
});

import { expect, test } from 'vitest';
import { startPlaylistAt } from './startPlaylistAt';

const FILM = `#EXTM3U
#EXT-X-VERSION:7
#EXT-X-KEY:METHOD=AES-128,URI="1.key"
#EXT-X-MAP:URI="2.mp4",BYTERANGE="720@0"
#EXTINF:6.006,
#EXT-X-BYTERANGE:1000@720
3.mp4
#EXT-X-DISCONTINUITY
#EXTINF:6.006,
#EXT-X-BYTERANGE:2000
3.mp4
#EXTINF:6,
#EXT-X-BYTERANGE:3000
3.mp4
#EXTINF:2,
#EXT-X-BYTERANGE:4000
3.mp4
#EXT-X-ENDLIST`;

const startingWith = (number: number, ...pieces: string[]) =>
  [
    '#EXTM3U',
    `#EXT-X-MEDIA-SEQUENCE:${number}`,
    ...FILM.split('\n').slice(1, 4),
    ...pieces,
    '#EXT-X-ENDLIST',
  ].join('\n');

test.each([
  ['begins with the piece of that second', 12.5, 2, ['#EXTINF:6,', '#EXT-X-BYTERANGE:3000@3720', '3.mp4']],
  ['has the last one left behind the end', 999, 3, []],
])('a shortened playlist %s, with its number and its keys', (_, from, number, pieces) => {
  const last = ['#EXTINF:2,', `#EXT-X-BYTERANGE:4000${pieces.length > 0 ? '' : '@6720'}`, '3.mp4'];
  expect(startPlaylistAt(FILM, from)).toBe(startingWith(number, ...pieces, ...last));
});

test('what names no piece, or is to begin with the first, stays as it is', () => {
  const main = '#EXTM3U\n#EXT-X-STREAM-INF:BANDWIDTH=1\n1.m3u8?from=5';
  expect([startPlaylistAt(main, 5), startPlaylistAt(FILM, 5)]).toEqual([main, FILM]);
});

import { expect, test } from 'vitest';
import { rewritePlaylist } from './rewritePlaylist';

const HOME = new URL('http://tv.test/live/anna/secret/7.m3u8?token=1');

/** Shows where an address leads and what the relay would end it in. */
const rewrite = (playlist: string) =>
  rewritePlaylist(playlist, HOME, ({ href }, ending) => `[${href}].${ending}`);

test('every address of a main playlist goes through the relay', () => {
  const playlist = `#EXTM3U
#EXT-X-SESSION-KEY:METHOD=AES-128,URI="/key?a=1,2"
#EXT-X-MEDIA:TYPE=AUDIO,GROUP-ID="a",NAME="Deutsch, laut",URI="de.m3u8"
#EXT-X-MEDIA:TYPE=AUDIO,GROUP-ID="a",NAME="In the picture"
#EXT-X-STREAM-INF:BANDWIDTH=1,AUDIO="a"
//cdn.test/720
#EXT-X-I-FRAME-STREAM-INF:BANDWIDTH=1,URI="https://cdn.test/i.m3u8"`;
  expect(rewrite(playlist)).toBe(`#EXTM3U
#EXT-X-SESSION-KEY:METHOD=AES-128,URI="[http://tv.test/key?a=1,2].key"
#EXT-X-MEDIA:TYPE=AUDIO,GROUP-ID="a",NAME="Deutsch, laut",URI="[http://tv.test/live/anna/secret/de.m3u8].m3u8"
#EXT-X-MEDIA:TYPE=AUDIO,GROUP-ID="a",NAME="In the picture"
#EXT-X-STREAM-INF:BANDWIDTH=1,AUDIO="a"
[http://cdn.test/720].m3u8
#EXT-X-I-FRAME-STREAM-INF:BANDWIDTH=1,URI="[https://cdn.test/i.m3u8].m3u8"`);
});

test('pieces keep their byte ranges and get an ending that the converter takes', () => {
  const playlist = `#EXTM3U\r
#EXT-X-MAP:URI="init",BYTERANGE="720@0"\r
#EXTINF:4,\r
#EXT-X-BYTERANGE:1000@720\r
film.MP4?x=.ts\r
#EXTINF:4,\r
  piece.php?n=2  `;
  expect(rewrite(playlist)).toBe(`#EXTM3U
#EXT-X-MAP:URI="[http://tv.test/live/anna/secret/init].mp4",BYTERANGE="720@0"
#EXTINF:4,
#EXT-X-BYTERANGE:1000@720
[http://tv.test/live/anna/secret/film.MP4?x=.ts].mp4
#EXTINF:4,
[http://tv.test/live/anna/secret/piece.php?n=2].m4s`);
  expect(rewrite('#EXTM3U\n#EXTINF:4,\n9.jpg')).toContain('9.jpg].ts');
});

test('what leads to no web address is left out, together with what is said about it', () => {
  const playlist = `#EXTM3U
#EXT-X-KEY:METHOD=AES-128,URI="file:///etc/hostname"
#EXTINF:4,
#EXT-X-BYTERANGE:1@0
file:///etc/passwd
#EXTINF:5,
concat:/etc/passwd|/etc/hostname
#EXTINF:6,
http://[broken
#EXTINF:7,
7.ts
#EXT-X-ENDLIST`;
  expect(rewrite(playlist)).toBe(`#EXTM3U
#EXTINF:7,
[http://tv.test/live/anna/secret/7.ts].ts
#EXT-X-ENDLIST`);
});

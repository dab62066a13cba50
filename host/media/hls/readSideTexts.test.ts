import { createCipheriv } from 'node:crypto';
import { Readable } from 'node:stream';
import { expect, test } from 'vitest';
import { ProviderAnswer } from '../ProviderAnswer';
import { CLOCK } from '../transport/readTime';
import { readSideTexts } from './readSideTexts';

const KEY = Buffer.from('evening+sun/2026');
const BEGINNING = 'WEBVTT\r\nX-TIMESTAMP-MAP=MPEGTS:900000,LOCAL:00:00:00.000\r\n\r\n';

function lock(text: string, number: number): Buffer {
  const start = Buffer.alloc(16);
  start.writeUInt32BE(number, 12);
  const cipher = createCipheriv('aes-128-cbc', KEY, start);
  return Buffer.concat([cipher.update(text), cipher.final()]);
}

async function read(files: Record<string, string | Buffer>, from = 0) {
  const ask = async (url: URL) => {
    const content = files[url.pathname.slice(1)];
    if (content === undefined) throw new Error('Not found');
    const facts = { status: 200, url, offset: 0, length: content.length, size: null, takesRanges: false };
    return new ProviderAnswer(Readable.from([Buffer.from(content as string)]), facts, new AbortController());
  };
  const pictures = {
    isLive: false,
    from,
    haveReached: () => true,
    // The clock of the film shows ten seconds at its beginning.
    placeOf: (time: number) => time / CLOCK - 10,
  };
  const { signal } = new AbortController();
  const cues = [];
  for await (const cue of readSideTexts(new URL('http://tv.test/de.m3u8'), ask, pictures, signal))
    cues.push(cue);
  return cues;
}

test('texts are found whatever way they come in', async () => {
  const evening = { start: 1, end: 3, text: 'Good\nevening' };
  const night = { start: 7, end: 9, text: '<i>Good night</i>' };
  const first = `${BEGINNING}1\r\n00:01.000 --> 00:03.000 line:80%\r\nGood\r\nevening`;
  const second = `${BEGINNING}00:07.000 --> 00:09.000\r\n<i>Good night</i>\r\n`;
  const pieces = '#EXTM3U\n#EXT-X-MEDIA-SEQUENCE:3\n#EXTINF:6,\na.vtt\n#EXTINF:6,\nb.vtt\n#EXT-X-ENDLIST';
  expect(await read({ 'de.m3u8': pieces, 'a.vtt': first, 'b.vtt': second })).toEqual([evening, night]);
  expect(await read({ 'de.m3u8': pieces, 'a.vtt': first, 'b.vtt': second }, 6)).toEqual([night]);
  expect(await read({ 'de.m3u8': pieces, 'b.vtt': second })).toEqual([night]);

  const locked = pieces.replace('#EXTINF', '#EXT-X-KEY:METHOD=AES-128,URI="key"\n#EXTINF');
  const files = { 'de.m3u8': locked, key: KEY, 'a.vtt': lock(first, 3), 'b.vtt': lock(second, 4) };
  expect(await read(files)).toEqual([evening, night]);

  const whole = '#EXTM3U\n#EXTINF:5400,\nfilm.vtt\n#EXT-X-ENDLIST';
  // Without a word about it, both clocks begin at 0.
  const plain = 'WEBVTT\n\n00:11.000 --> 00:13.000\nGood\nevening\n\n01:00:00.000 --> 01:00:01.000\nLater\n';
  expect(await read({ 'de.m3u8': whole, 'film.vtt': plain })).toEqual([
    evening,
    { start: 3590, end: 3591, text: 'Later' },
  ]);
});

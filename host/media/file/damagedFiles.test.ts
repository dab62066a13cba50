/*
 * Checks that damaged or oversized input is given up early. The first test serves endless films
 * from a local server to a test relay and limits both the time and the bytes sent until it refuses
 * them; the second limits the time that SourceLinks takes for very many addresses.
 */
import { Readable } from 'node:stream';
import { expect, test } from 'vitest';
import { sendRange } from '../../../tests/media/sendRange';
import { type SentWhole, sendWhole } from '../../../tests/media/sendWhole';
import { startTestRelay } from '../../../tests/stage/startTestRelay';
import { startTestServer } from '../../http/startTestServer';
import { makeBox } from '../boxes';
import { SourceLinks } from '../SourceLinks';

const MEGABYTE = 1024 * 1024;
const TYPE = makeBox('ftyp', Buffer.from('isom\0\0\x02\0isomiso2avc1mp41'));
/** Its length is written down as nearly 4 GB. */
const ENDLESS_INDEX = Buffer.from([0xff, 0xff, 0xff, 0xf0, ...Buffer.from('moov')]);
/**
 * That length is far above the 64 MB that ReadParts allows for one read and the 32 MB up to which
 * lookAtFile waits for an index, so both ways of reading must refuse it.
 */
const HUGE = Buffer.concat([TYPE, ENDLESS_INDEX]);
const WITHOUT_LENGTH = 'the whole without a length';

test.each<[what: string, pattern: Buffer, size: number, sends?: SentWhole]>([
  ['of nothing but empty parts', makeBox('free'), 24 * MEGABYTE],
  ['of nothing but empty parts and without a length', makeBox('free'), 5000 * MEGABYTE, WITHOUT_LENGTH],
  ['whose index says that it has 4 GB', HUGE, 5000 * MEGABYTE],
  ['whose index says so and cannot be had in parts', HUGE, 5000 * MEGABYTE, 'the whole'],
  ['whose index says so and whose server names no length', HUGE, 5000 * MEGABYTE, WITHOUT_LENGTH],
])('a film %s holds up nobody', async (_, pattern, size, sends) => {
  const { open } = await startTestRelay();
  // One megabyte is sent over and over in place of a file of 5000. The file type at its start
  // makes it pass for a film, and the pattern fills the remainder.
  const filling = Buffer.alloc(MEGABYTE, pattern);
  TYPE.copy(filling);
  let sent = 0;
  const address = await startTestServer((request, response) => {
    async function* read(from: number, to: number) {
      // The count goes up once the next piece is asked for, and by a full megabyte however short
      // the piece was.
      for (let at = from; at < to; sent += MEGABYTE) {
        // The end may lie beyond the buffer, where subarray cuts it off: from 1.5 to 3 MB, the
        // first piece has half a megabyte and the second a whole one.
        const piece = filling.subarray(at % MEGABYTE, (at % MEGABYTE) + to - at);
        at += piece.length;
        yield piece;
      }
    }
    const content = {
      type: '',
      bytes: size,
      read: (from: number, to: number) => Readable.from(read(from, to)),
    };
    const exchange = { request, response, part: '', folder: '', airTime: () => 0 };
    void (sends ? sendWhole(exchange, content, sends) : sendRange(exchange, content));
  });
  const start = performance.now();
  await expect(open(address)).rejects.toMatchObject({ code: 'noMedia' });
  // Whoever looks at it all takes minutes, and all the memory there is.
  expect(performance.now() - start).toBeLessThan(5000);
  expect(sent).toBeLessThan(100 * MEGABYTE);
});

test('a playlist of more pieces than anybody plays is named at once', () => {
  const links = new SourceLinks();
  const start = performance.now();
  for (let piece = 0; piece < 400_000; piece++) links.numberOf(new URL(`http://tv.test/${piece}.ts`));
  expect(performance.now() - start).toBeLessThan(5000);
  // Numbers begin at 1, so the last address, 399999.ts, has number 400,000. The first is no longer
  // found by then, as not all of them are kept.
  expect(links.find('400000.ts')?.pathname).toBe('/399999.ts');
  expect(links.find('1.ts')).toBeNull();
});

import { expect, test } from 'vitest';
import { parseXMLDate } from './parseXMLDate';
import { parseXmltvProgrammeBlock } from './parseXmltvProgrammeBlock';

const NOON = Date.UTC(2026, 0, 31, 12);
const MINUTE = 60_000;

test.each([
  ['20260131120000', NOON],
  ['20260131120000 +0000 CET', NOON],
  ['20260131120000 +0130', NOON - 90 * MINUTE],
  ['20260131120000 -0130', NOON + 90 * MINUTE],
  ['20260131120000 +013', NOON - 63 * MINUTE],
  ['20260131120000+0130', NOON],
  ['20260231120000', Date.UTC(2026, 2, 3, 12)],
  ['20261301120000', undefined],
  ['20260100120000', undefined],
  ['20260131240000', undefined],
  ['20260131126000', undefined],
  ['2026-01-31T12:00', undefined],
  ['20260131120000 +01xx', undefined],
  ['202601311200', undefined],
  [undefined, undefined],
])('the time %j', (text, time) => {
  expect(parseXMLDate(text)).toBe(time);
});

const TIMES = 'start="20260131120000 +0000" stop="20260131123000 +0000"';
const programme = (content: string, attributes = `${TIMES} channel="a"`) =>
  `<programme ${attributes}>${content}</programme>`;

test.each([
  ['<title lang="de"> Q&amp;A &#8211; &#x41; &lt;b&gt; &nbsp; </title>', 'Q&A – A <b> &nbsp;', ''],
  ['<title><![CDATA[<b> & &amp; ]]>more</title><desc>a<i>b</i><!-- c -->d</desc>', '<b> & &amp; more', 'abd'],
  ['<title>First</title><title>Second</title><TITLE>Third</TITLE>', 'First', ''],
  ['<titles>No</titles><Title>Yes</Title><Desc>Text</Desc>', 'Yes', 'Text'],
  ['<title>Caf\u00c3\u00a9</title>', 'Café', ''],
  ['<title> </title><desc/>', 'Unknown Title', ''],
  ['<sub-title>Part</sub-title>', 'Unknown Title', ''],
])('the texts of %j', (content, title, description) => {
  const times = { start: NOON, end: NOON + 30 * MINUTE };
  expect(parseXmltvProgrammeBlock(programme(content))).toEqual({
    channelId: 'a',
    ...times,
    title,
    description,
  });
});

test.each([
  ['an empty channel', `${TIMES} channel=""`],
  ['no channel', TIMES],
  ['a channel behind a ">"', `${TIMES} id=">" channel="a"`],
  ['no stop', 'start="20260131120000" channel="a"'],
  ['no length', 'start="20260131120000" stop="20260131120000" channel="a"'],
])('a programme with %s is none', (_, attributes) => {
  expect(parseXmltvProgrammeBlock(programme('<title>x</title>', attributes))).toBeUndefined();
});

test('a programme of another channel comes without its texts', () => {
  const block = programme('<title>x</title>', `channel=' b&amp;c '\n ${TIMES}`);
  expect(parseXmltvProgrammeBlock(block, new Set(['a']))).toMatchObject({ channelId: 'b&c', title: '' });
  expect(parseXmltvProgrammeBlock(block, new Set(['b&c']))).toMatchObject({ title: 'x' });
  expect(parseXmltvProgrammeBlock(block, new Set())).toMatchObject({ title: 'x' });
});

const MEGABYTE = 1_048_576;
test.each(['<', '&', '<![CDATA[', '<title>', '<title/>'])(
  'a title cut out of a comment full of %j',
  (text) => {
    const start = performance.now();
    parseXmltvProgrammeBlock(programme(`<title><!-- ${text.repeat(MEGABYTE / text.length)}</title> -->`));
    parseXmltvProgrammeBlock(programme(`<!-- ${text.repeat(MEGABYTE / text.length)} -->`));
    // Quadratic time would take minutes.
    expect(performance.now() - start).toBeLessThan(2_000);
  },
);

import { expect, test } from 'vitest';
import { createXmltvDocumentValidator } from './XmltvDocumentValidator';

const LIMIT = 300;

/** The programmes of a document that comes in these pieces, or the message of its fault. */
function read(...pieces: string[]): string[] | string {
  const validator = createXmltvDocumentValidator(LIMIT);
  const programmes: string[] = [];
  try {
    for (const piece of pieces) {
      validator.push(piece);
      programmes.push(...validator.takeProgrammes());
    }
    validator.finish();
    return [...programmes, ...validator.takeProgrammes()];
  } catch (error) {
    return (error as Error).message;
  }
}

const PLAIN =
  '<programme start="1" stop="2" channel="a&amp;b"><title lang="en">Q&amp;A</title><icon src="x"/></programme>';
const ODD = `<programme channel='>' id="1" ><?p ?><!-- </programme> & --><title
  a = "1" b='"'>&#xe9;&nbsp;</title ><![CDATA[ <a & ]]><c><d><e f="&lt;"/></d></c></programme >`;
const GUIDE = `\ufeff<?xml version="1.0"?>
<!DOCTYPE tv [ <!ELEMENT tv (programme)> ]>
<!-- a > b --><tv date="2026"><channel id="a"><display-name>A &amp; B</display-name></channel>
${PLAIN}<programme/>${ODD}
</tv><?end?><!-->
`;

test('each programme comes out as it stands in the document, wherever the pieces are cut', () => {
  const programmes = [PLAIN, '<programme/>', ODD];
  expect(read(GUIDE)).toEqual(programmes);
  expect(read(...GUIDE)).toEqual(programmes);
  for (let cut = 1; cut < GUIDE.length; cut++) {
    expect(read(GUIDE.slice(0, cut), GUIDE.slice(cut))).toEqual(programmes);
  }
});

test('a document that ends early is incomplete, wherever it ends', () => {
  const rootEnd = GUIDE.indexOf('</tv>') + '</tv>'.length;
  for (let end = 0; end < rootEnd; end++) {
    expect(read(GUIDE.slice(0, end))).toBe('Incomplete XMLTV document');
  }
});

test.each([
  ['<tv/>', []],
  ['<tv><a>\u0001</a></tv>', 'Invalid XMLTV character'],
  ['<tv><a>\ufffe</a></tv>', 'Invalid XMLTV character'],
  ['<![CDATA[a]]><tv/>', 'Invalid XMLTV CDATA outside root'],
  ['<tv><1/></tv>', 'Malformed XMLTV element'],
  ['<tv><a/b></tv>', 'Malformed XMLTV element'],
  ['<tv><!DOCTYPE tv></tv>', 'Malformed XMLTV element'],
  ['<!DOCTYPE html><tv/>', 'Malformed XMLTV element'],
  ['<tv><a b="<"/></tv>', 'Malformed XMLTV attributes'],
  ['<tv><a b="1"c="2"/></tv>', 'Malformed XMLTV attributes'],
  ['<tv><a b=1/></tv>', 'Malformed XMLTV attributes'],
  ['<tv><a></a b="1"></tv>', 'Malformed XMLTV attributes'],
  ['<tv><a b="1" c="2" b="3"/></tv>', 'Duplicate XMLTV attribute'],
  ['<tv><a b="&"/></tv>', 'Malformed XMLTV entity'],
  ['<tv>AT&T</tv>', 'Malformed XMLTV entity'],
  ['<tv>&#X41;</tv>', 'Malformed XMLTV entity'],
  ['<tv>&amp</tv>', 'Malformed XMLTV entity'],
  ['<tv>&#0;</tv>', 'Invalid XMLTV character reference'],
  ['<tv>&#xD800;</tv>', 'Invalid XMLTV character reference'],
  ['<tv>&#x110000;</tv>', 'Invalid XMLTV character reference'],
  ['<tv><a></b></tv>', 'Mismatched XMLTV element'],
  ['</tv>', 'Mismatched XMLTV element'],
  ['<programme/>', 'Invalid XMLTV programme nesting'],
  ['<tv><a><programme/></a></tv>', 'Invalid XMLTV programme nesting'],
  ['<tv><programme><a></a><programme/></programme></tv>', 'Invalid XMLTV programme nesting'],
  ['<TV></TV>', 'Invalid XMLTV root'],
  ['<tv/><tv/>', 'Invalid XMLTV root'],
  ['<tv/>text', 'Invalid XMLTV text outside root'],
  [`<tv><programme>${'<a/>'.repeat(LIMIT / 4)}</programme></tv>`, 'XMLTV programme exceeds size limit'],
  [`<tv>${'<a>'.repeat(99)}${'</a>'.repeat(99)}</tv>`, []],
  [`<tv>${'<a>'.repeat(100)}`, 'XMLTV elements exceed depth limit'],
])('%j gives %j', (document, outcome) => {
  expect(read(document)).toEqual(outcome);
});

test('what a piece leaves open has its limit, and a cut reference must go on', () => {
  const endless = 'x'.repeat(LIMIT);
  expect(read(`<tv><a b="${endless}`, '"/></tv>')).toBe('XMLTV token exceeds size limit');
  expect(read('<tv><!--', ...endless, '--></tv>')).toBe('XMLTV token exceeds size limit');
  expect(read(`<tv>&${endless}`, ';</tv>')).toBe('XMLTV entity exceeds size limit');
  expect(read('<tv><programme>', ...endless, '</programme></tv>')).toBe('XMLTV programme exceeds size limit');
  expect(read('<tv>&amp', '</tv>')).toBe('Incomplete XMLTV entity');
  expect(read('<tv>&amp', ';</tv>')).toEqual([]);
});

test('a damaged document is refused or accepted alike, however it is cut', () => {
  let seed = 7;
  const pick = (count: number) => {
    seed = (seed * 48_271) % 2_147_483_647;
    return seed % count;
  };
  const marks = ['', '<', '>', '/', '&', ';', '"', "'", ' ', '=', '[', '-', 'a', '<a>', '</a>', ' start="2"'];
  const accepted = { whole: 0, damaged: 0 };
  for (let round = 0; round < 2_000; round++) {
    const at = pick(GUIDE.length);
    const document = GUIDE.slice(0, at) + marks[pick(marks.length)] + GUIDE.slice(at + pick(3));
    const atOnce = read(document);
    const cut = read(...document);
    if (Array.isArray(atOnce)) expect(cut).toEqual(atOnce);
    else expect(cut).toBeTypeOf('string');
    accepted[Array.isArray(atOnce) ? 'whole' : 'damaged']++;
  }
  expect(Math.min(accepted.whole, accepted.damaged)).toBeGreaterThan(250);
});

const MEGABYTE = 1_048_576;
test.each([
  ['tags without an end', `<tv><programme>${'<a '.repeat(MEGABYTE / 3)}`],
  [
    'one tag of very many attributes',
    `<tv><a${Array.from({ length: 80_000 }, (_, i) => ` a${i}="1"`).join('')}/>`,
  ],
  ['one long name', `<tv><programme>&${'a'.repeat(MEGABYTE)}`],
  ['open elements', `<tv><programme>${'<a>x&amp;'.repeat(MEGABYTE / 9)}`],
  ['quotes and brackets', `<tv><a ${'["'.repeat(MEGABYTE / 2)}`],
  ['blanks', `<tv><programme><a${' '.repeat(MEGABYTE)}`],
])('hostile text takes linear time: %s', (_, document) => {
  const start = performance.now();
  for (const size of [document.length, 1_000]) {
    const validator = createXmltvDocumentValidator();
    try {
      for (let at = 0; at < document.length; at += size) validator.push(document.slice(at, at + size));
    } catch {}
  }
  // Quadratic time would take minutes.
  expect(performance.now() - start).toBeLessThan(2_000);
});

/**
 * Makes a large XMLTV guide that is the same in each run. One generator derives the programmes
 * from a seeded number sequence, the other writes them as XML, encodes them piece by piece and
 * counts the bytes. Programmes are made only as they are read, and spaces before the closing tag
 * fill up the size.
 */
const CHANNELS = 3_000;
const SLOT_MS = 900_000;
const FIRST_START = Date.UTC(2026, 0, 1);
/** The largest document that is imported. */
export const DOCUMENT_BYTES = 314_572_800;
export const PROGRAMMES = 900_000;

const WORDS =
  'news evening house über river match doctor night world school garden winter football secret island story'.split(
    ' ',
  );

export interface DocumentProgramme {
  channel: string;
  start: number;
  end: number;
  title: string;
  description: string;
}

function xmltvTime(time: number): string {
  return `${new Date(time).toISOString().replace(/\D/g, '').slice(0, 14)} +0000`;
}

/** The same programmes in each run: channel after channel, as guides have them. */
export function* documentProgrammes(): Generator<DocumentProgramme> {
  // Each pick moves this one seed on, so a pick added, dropped or reordered changes all that
  // follow. From 1 the first step gives 48271, and 48271 % 3 is 1: the first title has 2 + 1 = 3
  // words.
  let seed = 1;
  const pick = (count: number) => {
    seed = (seed * 48_271) % 2_147_483_647;
    return seed % count;
  };
  const words = (count: number) => Array.from({ length: count }, () => WORDS[pick(WORDS.length)]).join(' ');
  const titles = Array.from({ length: 20_000 }, () => words(2 + pick(3)));
  const descriptions = Array.from({ length: 5_000 }, () => `${words(19)}.`.slice(0, 102).padEnd(102, '.'));
  for (let channel = 0; channel < CHANNELS; channel++) {
    let start = FIRST_START;
    // 900,000 / 3,000 gives 300 rounds. The division has to stay whole, or the loop yields more
    // than `PROGRAMMES`.
    for (let position = 0; position < PROGRAMMES / CHANNELS; position++) {
      const end = start + (1 + pick(5)) * SLOT_MS;
      const title = titles[pick(titles.length)] as string;
      const description = descriptions[pick(descriptions.length)] as string;
      yield { channel: `channel-${channel}.example`, start, end, title, description };
      start = end;
    }
  }
}

/** The document in pieces of about 64 KB, padded to the largest size that is allowed. */
export function* xmltvDocument(): Generator<Uint8Array> {
  const encoder = new TextEncoder();
  let text = '<?xml version="1.0" encoding="UTF-8"?>\n<!DOCTYPE tv SYSTEM "xmltv.dtd">\n<tv>\n';
  let written = 0;
  let count = 0;
  for (const { channel, start, end, title, description } of documentProgrammes()) {
    text += `  <programme start="${xmltvTime(start)}" stop="${xmltvTime(end)}" channel="${channel}">
    <title lang="en">${title.replace(' house', ' &amp; house')}</title>
    <desc lang="en">${description}</desc>
    <category lang="en">series</category>
  </programme>\n`;
    count++;
    // The second test sends off what is left at the last programme, however short it is.
    if (text.length < 65_000 && count < PROGRAMMES) continue;
    const piece = encoder.encode(text);
    written += piece.length;
    text = '';
    yield piece;
  }
  // The 5 is the length of the closing tag. Without the bound of 0, `repeat` would throw on a
  // negative count.
  yield encoder.encode(`${' '.repeat(Math.max(0, DOCUMENT_BYTES - written - 5))}</tv>`);
}

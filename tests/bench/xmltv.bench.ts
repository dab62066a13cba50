/*
 * Holds the app's handling of a 300 MiB guide against the bare minimum of work. Reading is
 * compared with saxes on the same pieces in memory. The document is then written to a temporary
 * directory, served over HTTP and imported twice by a page. The floor of the import is put
 * together from the saxes time and a direct insertion, so the reading has to be measured first.
 */
import { createReadStream, mkdtempSync, rmSync } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { SaxesParser } from 'saxes';
import { parseXmltvProgrammeBlock } from '../../src/epg/xmltv/parseXmltvProgrammeBlock';
import { XmltvDocumentValidator } from '../../src/epg/xmltv/XmltvDocumentValidator';
import { EPG_FILE_FORMAT, EPG_SCHEMA } from '../../src/library/guide/epgSchema';
import type { Figure } from './Bench';
import { bestOf } from './bestOf';
import { openHostPage } from './openHostPage';
import { watchHostMemory } from './watchHostMemory';
import { documentProgrammes, xmltvDocument } from './xmltvDocument';
import type { ImportFigures } from './xmltvPage/page';

const ROUNDS = 3;
/** One import gives all its rows the same. */
const EXPIRES_AT = Date.now();

/** A guide document of the largest size that is allowed: reading it, and the way into the published guide. */
export default async function measureXmltv(): Promise<Figure[]> {
  const directory = mkdtempSync(join(tmpdir(), 'velmora-bench-'));
  try {
    const reading = await measureReading();
    const document = join(directory, 'guide.xml');
    await writeFile(document, xmltvDocument());
    // An import has to parse and to insert, so both floors are added: 4,000 ms of parsing and
    // 3,000 ms of insertion would give 7,000.
    const floor = reading.floor + insertDirectly(join(directory, 'floor.db'));
    return [
      { what: 'validate and extract 300 MiB / saxes, which only parses', ...reading, limit: 1 },
      ...(await measureImport(document, floor)),
    ];
  } finally {
    rmSync(directory, { recursive: true });
  }
}

function measureReading(): Promise<{ took: number; floor: number }> {
  return bestOf(ROUNDS, {
    floor() {
      // Parser and validator keep their place in the document between pieces, so each round needs
      // a new one.
      const parser = new SaxesParser();
      return timeReading((text) => parser.write(text));
    },
    took() {
      const validator = new XmltvDocumentValidator();
      return timeReading((text) => {
        validator.push(text);
        // The programmes are taken out after each piece, as they become complete. What the parsing
        // gives is dropped, since only its time matters here.
        for (const block of validator.takeProgrammes()) parseXmltvProgrammeBlock(block);
      });
    },
  });
}

/** Only the time in `read` counts, not the making of the document. */
function timeReading(read: (text: string) => void): number {
  // One decoder serves the whole document: with stream set, it holds back a character that is cut
  // between two pieces and completes it with the next. Decoding lies within the timed span, for
  // both sides alike.
  const decoder = new TextDecoder();
  let took = 0;
  for (const piece of xmltvDocument()) {
    const start = performance.now();
    read(decoder.decode(piece, { stream: true }));
    took += performance.now() - start;
  }
  return took;
}

/** The rows of the document go into the published table, with its indexes, in one process. */
function insertDirectly(file: string): number {
  const database = new Database(file);
  database.exec(EPG_FILE_FORMAT + EPG_SCHEMA);
  const insert = database.prepare('INSERT INTO epg_programs VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)');
  // All rows are built before the clock starts, so making them does not count as insertion.
  const rows = Array.from(documentProgrammes(), ({ channel, start, end, title, description }) => [
    'provider',
    channel,
    start,
    end,
    `${channel}_${start}`,
    title,
    title,
    description,
    EXPIRES_AT,
  ]);
  const start = performance.now();
  // One transaction holds all rows. Without it SQLite would commit after each row, and the floor
  // would be far too high.
  database.exec('BEGIN IMMEDIATE');
  for (const row of rows) insert.run(row);
  database.exec('COMMIT');
  const took = performance.now() - start;
  database.close();
  return took;
}

async function measureImport(document: string, floor: number): Promise<Figure[]> {
  // Port 0 lets the system choose a free one. Each request opens the file anew, so the second
  // import gets the whole document again.
  const server = createServer((_, response) => createReadStream(document).pipe(response)).listen(0);
  const { port } = server.address() as AddressInfo;
  const { page, close } = await openHostPage('xmltvPage');
  const load = () =>
    page.evaluate(`measurements.importGuide("http://127.0.0.1:${port}/")`) as Promise<ImportFigures>;
  try {
    const endMemoryWatch = watchHostMemory();
    const { took, longestHold, memory } = await load();
    // The second import finds the guide that the first has published and has to replace it, hence
    // a figure of its own.
    const again = await load();
    // The watch spans both imports, so this one value is the peak of the two.
    const hostMemory = endMemoryWatch();
    const what = '300 MiB from HTTP to the published guide';
    // The peaks of page and host are added although they need not come at the same moment, so the
    // sum may lie above what was in use at any one time.
    return [
      { what: `${what} / saxes and bare insertion`, took, floor, limit: 1 },
      { what: 'the same over a guide of this size', took: again.took, floor },
      { what: 'longest hold of the page (at most 20 ms)', took: Math.max(longestHold, again.longestHold) },
      {
        what: 'more memory of page and host (at most 200 MB)',
        took: Math.max(memory, again.memory) + hostMemory,
        unit: 'MB',
      },
    ];
  } finally {
    await close();
    server.close();
  }
}

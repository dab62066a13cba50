import { createReadStream, mkdtempSync, rmSync } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { SaxesParser } from 'saxes';
import { createHostModules } from '../../host/createHostModules';
import { parseXmltvProgrammeBlock } from '../../src/epg/xmltv/parseXmltvProgrammeBlock';
import { XmltvDocumentValidator } from '../../src/epg/xmltv/XmltvDocumentValidator';
import { EPG_SCHEMA } from '../../src/library/guide/epgSchema';
import { installNativeModules } from '../../src/native/nativeModules';
import type { Figure } from './Bench';
import { bestOf } from './bestOf';
import { documentProgrammes, xmltvDocument } from './xmltvDocument';

const MEGABYTE = 1_048_576;
const ROUNDS = 3;

/** A guide document of the largest size that is allowed: reading it, and the way into the published guide. */
export default async function measureXmltv(): Promise<Figure[]> {
  const directory = mkdtempSync(join(tmpdir(), 'velmora-bench-'));
  try {
    const reading = await measureReading();
    const document = join(directory, 'guide.xml');
    await writeFile(document, xmltvDocument());
    const floor = reading.floor + insertDirectly(join(directory, 'floor.db'));
    return [
      { what: 'validate and extract 300 MiB / saxes, which only parses', ...reading, limit: 1 },
      ...(await measureImport(directory, document, floor)),
    ];
  } finally {
    rmSync(directory, { recursive: true });
  }
}

function measureReading(): Promise<{ took: number; floor: number }> {
  return bestOf(ROUNDS, {
    floor() {
      const parser = new SaxesParser();
      return timeReading((text) => parser.write(text));
    },
    took() {
      const validator = new XmltvDocumentValidator();
      return timeReading((text) => {
        validator.push(text);
        for (const block of validator.takeProgrammes()) parseXmltvProgrammeBlock(block);
      });
    },
  });
}

/** Only the time in `read` counts, not the making of the document. */
function timeReading(read: (text: string) => void): number {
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
  database.exec(EPG_SCHEMA);
  const insert = database.prepare('INSERT INTO epg_programs VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)');
  const rows = Array.from(documentProgrammes(), ({ channel, start, end, title, description }) => [
    'provider',
    channel,
    start,
    end,
    `${channel}_${start}`,
    title,
    title,
    description,
    end,
  ]);
  const start = performance.now();
  database.exec('BEGIN IMMEDIATE');
  for (const row of rows) insert.run(row);
  database.exec('COMMIT');
  const took = performance.now() - start;
  database.close();
  return took;
}

async function measureImport(dataDirectory: string, document: string, floor: number): Promise<Figure[]> {
  const { close, ...modules } = createHostModules({ dataDirectory });
  installNativeModules(modules);
  const { importXmltvStreamToEpgDatabase } = await import(
    '../../src/epg/xmltv/importXmltvStreamToEpgDatabase'
  );
  const { getEpgWriteDatabase } = await import('../../src/library/guide/epgDatabase');
  const { publishProviderEpgSources } = await import('../../src/library/guide/epgSourcePublication');
  const server = createServer((_, response) => createReadStream(document).pipe(response)).listen(0);
  const { port } = server.address() as AddressInfo;
  const db = await getEpgWriteDatabase();

  const load = async () => {
    const { body } = await modules.httpClient.request(`http://127.0.0.1:${port}/`);
    if (!body) throw new Error('The server sent no document');
    const source = 'xmltv-source:provider:guide';
    const stats = await importXmltvStreamToEpgDatabase({
      db,
      providerId: source,
      stream: body,
      channels: [],
    });
    await publishProviderEpgSources(db, 'provider', [source]);
    return stats;
  };
  const watch = watchProcess();
  const start = performance.now();
  await load();
  const took = performance.now() - start;
  const { longestHold, memory } = watch.end();
  const startAgain = performance.now();
  await load();
  const tookAgain = performance.now() - startAgain;
  await db.close();
  await close();
  server.close();
  return [
    { what: 'from HTTP to the published guide / saxes and SQLite alone', took, floor, limit: 1.5 },
    { what: 'the same over a guide of the same size', took: tookAgain, floor },
    { what: 'longest hold of the thread meanwhile', took: longestHold },
    { what: 'growth of memory meanwhile', took: memory / MEGABYTE, unit: 'MB' },
  ];
}

function watchProcess(): { end(): { longestHold: number; memory: number } } {
  const before = process.memoryUsage.rss();
  let memory = 0;
  let longestHold = 0;
  let last = performance.now();
  const timer = setInterval(() => {
    const now = performance.now();
    longestHold = Math.max(longestHold, now - last);
    last = now;
    memory = Math.max(memory, process.memoryUsage.rss() - before);
  }, 1);
  return {
    end() {
      clearInterval(timer);
      return { longestHold, memory };
    },
  };
}

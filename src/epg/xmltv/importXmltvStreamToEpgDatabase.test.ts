import { gzipSync } from 'node:zlib';
import { beforeAll, beforeEach, expect, test } from 'vitest';
import { clearEpgDatabase } from '../../library/guide/deleteEpg';
import { getEpgDatabase, getEpgWriteDatabase } from '../../library/guide/epgDatabase';
import { getEpgSourceCache, getProviderEpgUpdatedAt } from '../../library/guide/epgFreshness';
import type { SqlDatabase } from '../../native/sqlEngine';
import {
  importXmltvStreamToEpgDatabase,
  type XmltvImportOptions,
  type XmltvImportStats,
} from './importXmltvStreamToEpgDatabase';

let reader: SqlDatabase;
let writer: SqlDatabase;
beforeAll(async () => {
  reader = await getEpgDatabase();
  writer = await getEpgWriteDatabase();
});
beforeEach(() => clearEpgDatabase(reader));

const stored = () =>
  reader.all('SELECT channel_key AS channel, title FROM epg_programs ORDER BY start, channel_key');

function programme(channel: string, title: string, hour = 0, days = 0): string {
  const time = (at: number, day: number) =>
    `202601${String(1 + day).padStart(2, '0')}${String(at).padStart(2, '0')}0000`;
  return `<programme start="${time(hour, 0)}" stop="${time(hour + 1, days)}" channel="${channel}"><title>${title}</title></programme>`;
}

const bytesOf = (text: string) => new TextEncoder().encode(text);

/** A response body in pieces; `end` says how it goes on after the last one. */
function bodyOf(
  content: string | Uint8Array,
  pieceLength = 1_000,
  end: 'close' | 'drop' | 'silence' = 'close',
) {
  const bytes = typeof content === 'string' ? bytesOf(content) : content;
  const state = { at: 0, isCancelled: false };
  const stream = new ReadableStream<Uint8Array>(
    {
      pull(controller) {
        if (state.at < bytes.length) {
          controller.enqueue(bytes.subarray(state.at, state.at + pieceLength));
          state.at += pieceLength;
        } else if (end === 'close') controller.close();
        else if (end === 'drop') controller.error(new Error('connection reset'));
        else return new Promise<void>(() => {});
      },
      cancel() {
        state.isCancelled = true;
      },
    },
    { highWaterMark: 0 },
  );
  return { stream, state };
}

function load(stream: ReadableStream<Uint8Array>, options: Partial<XmltvImportOptions> = {}) {
  return importXmltvStreamToEpgDatabase({ db: writer, providerId: 'p', stream, channels: [], ...options });
}

test('a document of many programmes is published with its validators, its channels and no others', async () => {
  const hours = Array.from({ length: 1_100 }, (_, index) => programme(`other ${index}`, 'Other'));
  const document = `\ufeff<?xml version="1.0" encoding="UTF-8"?><tv>${programme('one', 'Ζωντανά 📺')}
    ${hours.join('\n')}${programme('101', 'Two', 1)}${programme('101', 'Too long', 2, 20)}</tv>`;
  const reports: XmltvImportStats[] = [];
  const stats = await load(bodyOf(document, 7).stream, {
    channels: [{ tvgId: 'one' }, { streamId: 101 }],
    validators: { etag: '"1"', lastModified: 'today' },
    timestamp: Date.now() - 5,
    totalBytes: 10,
    onProgress: (each) => reports.push(each),
  });
  const counts = { parsedPrograms: 1_103, skippedPrograms: 1_100, importedPrograms: 2 };
  expect(stats).toEqual({ bytesRead: bytesOf(document).length, totalBytes: 10, ...counts });
  expect(reports[0]).toMatchObject({ bytesRead: 0, importedPrograms: 0 });
  expect(reports.at(-1)).toEqual(stats);
  expect(await stored()).toEqual([
    { channel: 'one', title: 'Ζωντανά 📺' },
    { channel: '101', title: 'Two' },
  ]);
  expect(await getEpgSourceCache(reader, 'p')).toEqual({ etag: '"1"', lastModified: 'today', usable: true });

  const all = await load(bodyOf(document).stream);
  expect(all.importedPrograms).toBe(1_102);
  expect(await stored()).toHaveLength(1_102);
});

test('a guide that was packed in two parts is unpacked, wherever its pieces are cut', async () => {
  const packed = Buffer.concat([gzipSync('<tv>'), gzipSync(`${programme('one', 'Packed')}</tv>`)]);
  for (const pieceLength of [1, 1_000]) {
    const reports: XmltvImportStats[] = [];
    const { stream } = bodyOf(packed, pieceLength);
    await load(stream, { totalBytes: packed.length, onProgress: (each) => reports.push(each) });
    expect(await stored()).toEqual([{ channel: 'one', title: 'Packed' }]);
    // How long it is when it is unpacked, nobody knows before.
    expect(reports.at(-1)).toMatchObject({ totalBytes: 0 });
  }
});

const GOOD = `<tv>${programme('one', 'New')}</tv>`;
const bomb = `<!DOCTYPE tv [<!ENTITY a "${'b'.repeat(50)}"><!ENTITY c "&a;&a;&a;">]>`;

test('references to entities that the document defines are never expanded', async () => {
  await load(bodyOf(`${bomb}<tv>${programme('one', '&c;')}</tv>`).stream);
  expect(await stored()).toEqual([{ channel: 'one', title: '&c;' }]);
});

const faults: [string, ReturnType<typeof bodyOf>, Partial<XmltvImportOptions>, string | RegExp][] = [
  ['the root is not closed', bodyOf(GOOD.slice(0, -5)), {}, 'Incomplete XMLTV document'],
  ['it ends inside a tag', bodyOf(GOOD.slice(0, -2)), {}, 'Incomplete XMLTV document'],
  ['it ends inside a reference', bodyOf(`${GOOD.slice(0, -5)}&am`), {}, 'Incomplete XMLTV document'],
  [
    'its times make no sense',
    bodyOf(GOOD.replaceAll(/start="\d{8}/g, 'start="20269999')),
    {},
    'no matching programmes',
  ],
  ['a character is cut at the end', bodyOf(bytesOf(`${GOOD}é`).slice(0, -1)), {}, /decod|encod|invalid/i],
  ['it is in Latin-1', bodyOf(Buffer.from(GOOD.replace('New', 'Né'), 'latin1')), {}, /decod|encod|invalid/i],
  ['it is in UTF-16', bodyOf(Buffer.from(`\ufeff${GOOD}`, 'utf16le')), {}, /decod|encod|invalid/i],
  [
    'it has no programme of the channels',
    bodyOf(GOOD),
    { channels: [{ id: 'two' }] },
    'no matching programmes',
  ],
  ['it has no programmes', bodyOf('<tv/>'), {}, 'no matching programmes'],
  [
    'it never ends',
    bodyOf(`<tv>${' '.repeat(9_000)}`, 10, 'silence'),
    { maxBytes: 5_000 },
    'stream size limit',
  ],
  ['its packed form hides its size', bodyOf(gzipSync(' '.repeat(9_000))), { maxBytes: 5_000 }, 'size limit'],
  [
    'its packed form is cut',
    bodyOf(gzipSync(GOOD).subarray(0, -20)),
    {},
    'The packed XMLTV is damaged or incomplete',
  ],
  ['the connection drops', bodyOf(GOOD, 20, 'drop'), {}, 'connection reset'],
  ['the server falls silent', bodyOf(GOOD, 20, 'silence'), { inactivityTimeoutMs: 5 }, 'inactivity timeout'],
  ['it takes too long', bodyOf(GOOD, 20, 'silence'), { totalTimeoutMs: 5 }, 'total duration exceeded'],
  ['nobody wants it', bodyOf(GOOD), { shouldContinue: () => false }, 'cancelled'],
  ['the load is aborted', bodyOf(GOOD, 20, 'silence'), { signal: AbortSignal.timeout(5) }, 'cancelled'],
];

test.each(faults)('the old guide stays when %s', async (_, { stream }, options, message) => {
  await load(bodyOf(`<tv>${programme('one', 'Old')}</tv>`).stream, {
    timestamp: 5,
    validators: { etag: 'old' },
  });
  await expect(load(stream, options)).rejects.toThrow(message);
  expect(await stored()).toEqual([{ channel: 'one', title: 'Old' }]);
  expect(await getProviderEpgUpdatedAt(reader, 'p')).toBe(5);
  expect(await getEpgSourceCache(reader, 'p')).toMatchObject({ etag: 'old' });
  expect(await reader.all("SELECT name FROM sqlite_master WHERE name GLOB 'epg_import_*'")).toEqual([]);
});

test('a load that is given up while the server is silent hangs up', async () => {
  const { stream, state } = bodyOf('<tv>', 4, 'silence');
  const loading = load(stream, { shouldContinue: () => state.at === 0 });
  await expect(loading).rejects.toMatchObject({ name: 'XmltvImportCancelledError' });
  expect(state.isCancelled).toBe(true);
});

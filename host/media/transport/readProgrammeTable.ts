import { DESCRIPTORS, DISC_STREAM_TYPES, REGISTRATIONS, STREAM_TYPES, type StreamKind } from './streamTypes';

export interface ProgrammeStream extends StreamKind {
  pid: number;
  /** As the table has it. */
  type: number;
  language?: string;
}

const TABLE = { programmes: 0, streams: 2 } as const;
const DESCRIPTOR = { registration: 5, language: 10, subtitles: 89, teletext: 86 } as const;

/** Where the table of the first programme comes, by the list of programmes (PAT); null when the section is another table. */
export function findProgramme(section: Buffer): number | null {
  if (section[0] !== TABLE.programmes) return null;
  for (let at = 8; at + 4 <= section.length - 4; at += 4) {
    // Number 0 leads to the names of the network.
    if (section.readUInt16BE(at) !== 0) return section.readUInt16BE(at + 2) & 0x1fff;
  }
  return null;
}

/** The pictures, sounds and subtitles of a programme, by its table (PMT); null when the section is another table. */
export function readProgrammeTable(section: Buffer): ProgrammeStream[] | null {
  if (section[0] !== TABLE.streams || section.length < 16) return null;
  const streams: ProgrammeStream[] = [];
  const isDisc = describe(section.subarray(12, firstEntry(section)))
    .get(DESCRIPTOR.registration)
    ?.toString('latin1', 0, 4);
  for (const entry of entriesOf(section)) {
    const type = entry[0]!;
    const descriptors = describe(entry.subarray(ENTRY_HEAD));
    const kind = kindOf(type, descriptors, isDisc === 'HDMV');
    if (kind) streams.push({ ...kind, type, pid: pidOf(entry), ...languageOf(descriptors) });
  }
  return streams;
}

/** The same table without some of its streams. */
export function withoutStreams(section: Buffer, pids: ReadonlySet<number>): Buffer {
  const kept = [...entriesOf(section)].filter((entry) => !pids.has(pidOf(entry)));
  const table = Buffer.concat([section.subarray(0, firstEntry(section)), ...kept, Buffer.alloc(CHECKSUM)]);
  table.writeUInt16BE((table.readUInt16BE(1) & 0xf000) | (table.length - 3), 1);
  table.writeUInt32BE(checksumOf(table.subarray(0, -CHECKSUM)), table.length - CHECKSUM);
  return table;
}

const ENTRY_HEAD = 5;
const CHECKSUM = 4;

const firstEntry = (section: Buffer) => 12 + (section.readUInt16BE(10) & 0xfff);
const pidOf = (entry: Buffer) => entry.readUInt16BE(1) & 0x1fff;

function* entriesOf(section: Buffer): Generator<Buffer> {
  for (let at = firstEntry(section); at + ENTRY_HEAD <= section.length - CHECKSUM; ) {
    const end = at + ENTRY_HEAD + (section.readUInt16BE(at + 3) & 0xfff);
    yield section.subarray(at, end);
    at = end;
  }
}

function checksumOf(bytes: Buffer): number {
  let sum = 0xffffffff;
  for (const byte of bytes) {
    sum ^= byte << 24;
    for (let bit = 0; bit < 8; bit++) sum = sum < 0 ? (sum << 1) ^ 0x04c11db7 : sum << 1;
  }
  return sum >>> 0;
}

type Descriptors = Map<number, Buffer>;

function describe(bytes: Buffer): Descriptors {
  const found: Descriptors = new Map();
  for (let at = 0; at + 2 <= bytes.length; at += 2 + bytes[at + 1]!) {
    found.set(bytes[at]!, bytes.subarray(at + 2, at + 2 + bytes[at + 1]!));
  }
  return found;
}

function kindOf(type: number, descriptors: Descriptors, isDisc: boolean): StreamKind | undefined {
  const registration = descriptors.get(DESCRIPTOR.registration)?.toString('latin1', 0, 4) ?? '';
  const known = (isDisc && DISC_STREAM_TYPES[type]) || STREAM_TYPES[type] || REGISTRATIONS[registration];
  if (known) return known;
  const tag = [...descriptors.keys()].find((each) => DESCRIPTORS[each]);
  return tag === undefined ? undefined : DESCRIPTORS[tag];
}

function languageOf(descriptors: Descriptors): { language?: string } {
  const described = [DESCRIPTOR.language, DESCRIPTOR.subtitles, DESCRIPTOR.teletext]
    .map((tag) => descriptors.get(tag)?.toString('latin1', 0, 3).toLowerCase())
    .find((language) => language && /^[a-z]{3}$/.test(language));
  return described && described !== 'und' ? { language: described } : {};
}

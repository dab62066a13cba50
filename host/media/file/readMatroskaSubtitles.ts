/*
 * Lists the subtitle tracks of a Matroska file. One walk over the elements of the file finds the
 * track list; the same header reader then splits that list, and each entry in it, in memory. A
 * header that cannot be read ends a walk quietly, with whatever was found until then.
 */
import type { RelayedTrack } from '../../../src/native/mediaRelay';
import type { ReadParts } from './ReadParts';

const SEGMENT = 0x18538067;
const TRACKS = 0x1654ae6b;
const TRACK = 0xae;
const FIELD = { kind: 0x83, codec: 0x86, name: 0x536e, language: 0x22b59c, isDefault: 0x88 } as const;
const SUBTITLES = 17;

/** By the converter's names. It can do nothing with others. */
const CODECS: Record<string, string> = {
  'S_TEXT/UTF8': 'subrip',
  'S_TEXT/ASS': 'ass',
  'S_TEXT/SSA': 'ass',
  'S_TEXT/WEBVTT': 'webvtt',
  'S_HDMV/PGS': 'hdmv_pgs_subtitle',
  S_VOBSUB: 'dvd_subtitle',
  S_DVBSUB: 'dvb_subtitle',
};

export function readMatroskaSubtitles(file: ReadParts): RelayedTrack[] {
  const tracks = [...elementsIn(findTracks(file))].filter(({ id }) => id === TRACK);
  // Numbers are given when only subtitles are left but before unknown codecs go: subrip, an
  // unknown one and ass become 0 and 2.
  return tracks
    .map(({ content }) => new Map([...elementsIn(content)].map((field) => [field.id, field.content])))
    .filter((fields) => numberIn(fields.get(FIELD.kind)) === SUBTITLES)
    .map(describe)
    .filter(({ codec }) => codec !== '');
}

function describe(fields: ReadonlyMap<number, Buffer>, number: number): RelayedTrack {
  const textOf = (id: number) =>
    fields
      .get(id)
      ?.toString()
      .replace(/(?<!\0)\0+$/, '');
  // Matroska takes a missing language for English and a missing default flag for 1.
  const language = textOf(FIELD.language) ?? 'eng';
  const title = textOf(FIELD.name);
  return {
    number,
    codec: CODECS[textOf(FIELD.codec) ?? ''] ?? '',
    ...(language !== 'und' && { language }),
    ...(title && { title }),
    ...(numberIn(fields.get(FIELD.isDefault) ?? Buffer.of(1)) === 1 && { isDefault: true }),
  };
}

/** What describes the tracks stands before the pictures. */
function findTracks(file: ReadParts): Buffer {
  for (let at = 0; ; ) {
    const head = readHead(file.recall(at, at + 12));
    if (!head) return Buffer.alloc(0);
    const start = at + head.length;
    if (head.id === TRACKS) return file.recall(start, start + head.size);
    // The track list lies inside the segment, so that one is entered; other elements are jumped
    // over unread.
    at = head.id === SEGMENT ? start : start + head.size;
  }
}

function* elementsIn(bytes: Buffer): Generator<{ id: number; content: Buffer }> {
  for (let at = 0; ; ) {
    const head = readHead(bytes.subarray(at, at + 12));
    if (!head) return;
    const start = at + head.length;
    at = start + head.size;
    yield { id: head.id, content: bytes.subarray(start, at) };
  }
}

/** The zeros in front of a number say how many bytes it has; an identifier keeps their mark. */
function readHead(bytes: Buffer): { id: number; size: number; length: number } | null {
  // 0x1a has 27 leading zeros in 32 bits, so 4 bytes; 0x80 has 24, so 1. A zero or absent byte
  // gives 9, which is refused below and ends the walk.
  const idLength = Math.clz32(bytes[0] ?? 0) - 23;
  const sizeLength = Math.clz32(bytes[idLength] ?? 0) - 23;
  const length = idLength + sizeLength;
  if (idLength > 4 || sizeLength > 8 || length > bytes.length) return null;
  const size = Buffer.from(bytes.subarray(idLength, length));
  // Clears the length mark: 0x40 0x02 is a size of two bytes and means 2.
  size[0]! &= 0xff >> sizeLength;
  return { id: bytes.readUIntBE(0, idLength), size: numberIn(size), length };
}

const numberIn = (bytes: Buffer = Buffer.alloc(0)) => bytes.reduce((sum, byte) => sum * 256 + byte, 0);

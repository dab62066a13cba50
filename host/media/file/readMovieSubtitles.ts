/*
 * Lists the subtitle tracks of an MP4 file from its movie box. Each fact about a track is found by
 * following a path of nested boxes, where a missing box counts as an empty one, so that later
 * steps yield a default instead of failing.
 */
import type { RelayedTrack } from '../../../src/native/mediaRelay';
import { kindOf, readBoxes } from '../boxes';
import { findMovie } from './findMovie';
import type { ReadParts } from './ReadParts';

/** By the converter's names; null for those that it counts and cannot read. */
const CODECS: Record<string, string | null> = {
  tx3g: 'mov_text',
  text: 'mov_text',
  wvtt: 'webvtt',
  mp4s: 'dvd_subtitle',
  c608: null,
  stpp: null,
};

/** Of an MP4 file. */
export function readMovieSubtitles(file: ReadParts): RelayedTrack[] {
  const movie = findMovie((from, to) => file.recall(from, to));
  const tracks = movie ? childrenOf(file.recall(movie.from, movie.to), 'trak') : [];
  // The names of chapters come as a track of texts.
  const chapters = new Set(tracks.flatMap((track) => idsIn(find(track, 'tref', 'chap'))));
  // Formats that map to null still take a number and go only afterwards: tx3g, c608 and wvtt
  // become 0 and 2. Formats that are not in the table are dropped before the count.
  return tracks
    .filter((track) => !chapters.has(idOf(track)) && CODECS[formatOf(track)] !== undefined)
    .map((track, number) => ({ number, codec: CODECS[formatOf(track)] ?? '', ...namesOf(track) }))
    .filter(({ codec }) => codec !== '');
}

const childrenOf = (bytes: Buffer, wanted: string): Buffer[] =>
  readBoxes(bytes)
    .filter((box) => kindOf(box) === wanted)
    .map((box) => box.subarray(8));

/** Empty where there is none. */
const find = (track: Buffer, ...path: string[]): Buffer =>
  path.reduce((bytes, name) => childrenOf(bytes, name)[0] ?? Buffer.alloc(0), track);

const idsIn = (bytes: Buffer): number[] =>
  Array.from({ length: bytes.length >> 2 }, (_, index) => bytes.readUInt32BE(index * 4));

/** Those with long times have them in front. */
const afterTimes = (bytes: Buffer) => bytes.subarray(bytes[0] === 1 ? 20 : 12);

const idOf = (track: Buffer) => idsIn(afterTimes(find(track, 'tkhd')))[0] ?? 0;

/**
 * Version, entry count and the size of the first entry take four bytes each, then comes its
 * format.
 */
const formatOf = (track: Buffer) => find(track, 'mdia', 'minf', 'stbl', 'stsd').toString('latin1', 12, 16);

function namesOf(track: Buffer): { language?: string; title?: string } {
  const header = afterTimes(find(track, 'mdia', 'mdhd'));
  const place = find(track, 'mdia', 'mdhd')[0] === 1 ? 12 : 8;
  // Three letters of five bits each, counted from 0x60: 0x15c7 holds 5, 14 and 7, which is "eng".
  // A header that is too short gives 0, whose characters are no letters, so the language is left
  // out.
  const packed = header.length >= place + 2 ? header.readUInt16BE(place) : 0;
  const language = String.fromCharCode(...[10, 5, 0].map((shift) => 0x60 + ((packed >> shift) & 31)));
  const title = find(track, 'udta', 'name').toString();
  return { ...(/^(?!und)[a-z]{3}$/.test(language) && { language }), ...(title && { title }) };
}

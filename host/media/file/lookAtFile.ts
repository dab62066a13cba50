import { setTimeout as wait } from 'node:timers/promises';
import type { RelayedTrack } from '../../../src/native/mediaRelay';
import { MediaError } from '../MediaError';
import type { MediaAccess, MediaFacts } from '../MediaFacts';
import type { ProviderAnswer } from '../ProviderAnswer';
import { NO_TRACKS } from '../Tracks';
import { KEPT_END_BYTES, START_BYTES } from './FileEnds';
import { findMovie } from './findMovie';
import { openFile, type ReadableFile } from './openFile';
import { ReadParts } from './ReadParts';
import { readFileTracks } from './readFileTracks';
import { readMatroskaSubtitles } from './readMatroskaSubtitles';
import { readMovieSubtitles } from './readMovieSubtitles';
import { SequentialReader } from './SequentialReader';

/** The index in front of a long film takes some megabytes. */
const MOST_BYTES = 24 * 1024 * 1024;
/** Browsers read whole blocks of this size. */
const BLOCK_BYTES = 32 * 1024;
/** Matroska tells everything in front, but the library would look at the end, too. */
const MATROSKA = { mark: '1a45dfa3', bytes: 256 * 1024 };
/** What has to do where no other part can be had: of a film, whose index stands in front, and of a radio. */
const UNSIZED_FILM = { bytes: 4 * 1024 * 1024, patienceMs: 2000 };
const UNSIZED_SOUND = { bytes: 16 * 1024, patienceMs: 400 };
/** Such an index says how long it is. Four hours take ten megabytes, and more with each further sound. */
const MOST_INDEX_BYTES = 32 * 1024 * 1024;

/** What the converter opens and the library does not know. */
const OTHER_FILES: readonly [ending: string, pattern: RegExp][] = [
  ['avi', /^RIFF.{4}AVI /s],
  ['flv', /^FLV\x01/],
  // As WMV and WMA.
  ['asf', /^0&\xb2u\x8ef\xcf\x11/],
  ['ac3', /^\x0b\x77/],
  // A transport stream from a disc, with a time in front of each packet.
  ['m2ts', /^.{4}G.{191}G.{191}G/s],
];

export async function lookAtFile(url: URL, answer: ProviderAnswer, access: MediaAccess): Promise<MediaFacts> {
  const reader = new SequentialReader((range) => access.ask(url, range));
  const file = new ReadParts(await fileOf(answer, reader));
  const input = await openFile(file);
  try {
    const format = await input.getFormat().catch(() => null);
    if (!format) return otherFile(await lookAtStart(answer));
    const tracks = await readFileTracks(input);
    if (tracks.videoTracks.length + tracks.audioTracks.length === 0) throw new MediaError('noMedia');
    // Without a length, that of a song would be the length of what was seen.
    const isMeasured = answer.facts.size !== null || format.supportsTimestampedMediaData;
    const duration = isMeasured ? ((await input.getDurationFromMetadata()) ?? 0) : 0;
    return {
      ...tracks,
      subtitleTracks: SUBTITLES[format.name]?.(file) ?? [],
      form: 'file',
      ending: ENDINGS[format.name] ?? 'mp4',
      isLive: !isMeasured,
      duration,
    };
  } catch (error) {
    throw error instanceof MediaError ? error : new MediaError('noMedia');
  } finally {
    input.dispose();
    reader.close();
  }
}

/** By the names that the library has for them. */
const ENDINGS: Record<string, string> = {
  Matroska: 'mkv',
  WebM: 'webm',
  MP3: 'mp3',
  ADTS: 'aac',
  Ogg: 'ogg',
  FLAC: 'flac',
  WAVE: 'wav',
};

/** The library reads none. */
const SUBTITLES: Record<string, (file: ReadParts) => RelayedTrack[]> = {
  Matroska: readMatroskaSubtitles,
  WebM: readMatroskaSubtitles,
  MP4: readMovieSubtitles,
  'QuickTime File Format': readMovieSubtitles,
};

async function fileOf(answer: ProviderAnswer, reader: SequentialReader): Promise<ReadableFile> {
  const { size, takesRanges } = answer.facts;
  const start = await answer.look(8);
  const isMatroska = start.toString('hex', 0, 4) === MATROSKA.mark;
  if (!size || !takesRanges) {
    const isFilm = isMatroska || start.toString('latin1', 4, 8) === 'ftyp';
    const { bytes, patienceMs } = isFilm ? UNSIZED_FILM : UNSIZED_SOUND;
    let seen = await answer.look(bytes, wait(patienceMs, undefined, { ref: false }));
    const index = isFilm ? findMovie((from, to) => seen.subarray(from, to)) : null;
    if (index && index.to <= MOST_INDEX_BYTES) seen = await answer.look(index.to);
    return { size: seen.length, read: async (from, to) => seen.subarray(from, to) };
  }
  return {
    size: isMatroska ? Math.min(size, MATROSKA.bytes) : size,
    async read(from, to) {
      const seen = await answer.look(to <= MOST_BYTES && !answer.isClosed ? to : 0);
      if (seen.length >= to) return seen.subarray(from, to);
      await lookAtStart(answer);
      // One connection at a time is all that many accounts allow.
      answer.close();
      const start = from - (from % BLOCK_BYTES);
      // An index there is kept as a whole: whoever reads it next needs no connection for it.
      const isNearEnd = size - start <= KEPT_END_BYTES;
      return (await reader.read(start, isNearEnd ? size : to)).subarray(from - start, to - start);
    },
  };
}

/** Players begin there, too, before they go to the index. What has a length is kept. */
const lookAtStart = (answer: ProviderAnswer): Promise<Buffer> =>
  answer.look(answer.isClosed || !answer.facts.size ? 0 : START_BYTES);

function otherFile(start: Buffer): MediaFacts {
  const text = start.toString('latin1', 0, 512);
  const [ending] = OTHER_FILES.find(([, pattern]) => pattern.test(text)) ?? [];
  if (!ending) throw new MediaError('noMedia');
  return { ...NO_TRACKS, form: 'file', ending, isLive: false, duration: 0 };
}

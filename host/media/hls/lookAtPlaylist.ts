/*
 * Finds out what an HLS address holds: its tracks, its length and whether it is live. A main
 * playlist is followed to the first variant that can be had, and what it says of its tracks is
 * preferred. Pieces are opened for what is left unsaid, which is either all codecs or just whether
 * the picture is interlaced. Answers fetched on the way are handed to the access object where they
 * stand for a whole address.
 */
import { Readable } from 'node:stream';
import type { RelayedTrack } from '../../../src/native/mediaRelay';
import { openFile } from '../file/openFile';
import { readFileTracks } from '../file/readFileTracks';
import { MediaError } from '../MediaError';
import type { MediaAccess, MediaFacts } from '../MediaFacts';
import { FORM_BYTES, mediaForm } from '../mediaForm';
import { ProviderAnswer } from '../ProviderAnswer';
import { readText } from '../readText';
import { readWebAddress } from '../readWebAddress';
import { NO_TRACKS, type Tracks } from '../Tracks';
import { findTracks } from '../transport/lookAtTransport';
import { openLock } from './openLock';
import {
  describeVariants,
  headerOf,
  type MainPlaylist,
  type PiecePlaylist,
  readMainPlaylist,
  readPiecePlaylist,
  sideTextsOf,
} from './readPlaylist';

/** Where players begin in a live stream, counted from its end. */
const LIVE_START = 3;
const HEADER_BYTES = 64 * 1024;

export async function lookAtPlaylist(answer: ProviderAnswer, access: MediaAccess): Promise<MediaFacts> {
  const text = await readText(answer);
  const main = readMainPlaylist(text, answer.facts.url);
  const playlist = main ? await openVariant(main, access) : readPiecePlaylist(text, answer.facts.url);
  // A live list may be empty for the moment; a film without one usable address is no medium.
  const hasPieces = playlist.pieces.some(({ address }) => readWebAddress(address, playlist.base));
  if (!hasPieces && !playlist.isLive) throw new MediaError('noMedia');

  const described = main ? describeVariants(main) : NO_TRACKS;
  // A single known codec is enough to trust the main playlist, and then the pieces can at most add
  // the fields of the picture.
  const isDescribed = [...described.videoTracks, ...described.audioTracks].some(({ codec }) => codec !== '');
  const tracks = isDescribed
    ? await lookForFields(described, playlist, access)
    : merge(described, await lookIntoPieces(playlist, access));
  const duration = playlist.isLive ? 0 : playlist.pieces.reduce((sum, { seconds }) => sum + seconds, 0);
  const sideTexts = main ? sideTextsOf(main, answer.facts.url) : [];
  return { ...tracks, sideTexts, form: 'hls', ending: 'm3u8', isLive: playlist.isLive, duration };
}

/** The first quality that can be had; players begin with it, too. */
async function openVariant({ variants }: MainPlaylist, access: MediaAccess): Promise<PiecePlaylist> {
  // Thrown as it is when there are no variants; otherwise the failure of the last one tried takes
  // its place.
  let failure = new MediaError('noMedia');
  for (const { url } of variants) {
    try {
      const answer = await access.ask(url);
      const text = await readText(answer);
      // Some playlists lead to themselves.
      const hasPieces = text.startsWith('#EXTM3U') && !readMainPlaylist(text, answer.facts.url);
      if (!hasPieces) throw new MediaError('noMedia');
      access.hold(url, answer);
      return readPiecePlaylist(text, answer.facts.url);
    } catch (error) {
      failure = error as MediaError;
    }
  }
  throw failure;
}

/** What the playlist does not tell, the beginning of the first piece does. */
async function lookIntoPieces(playlist: PiecePlaylist, access: MediaAccess): Promise<Tracks> {
  // Gives NO_TRACKS where looking is pointless, as for locked content, and throws only when the
  // pieces tried turn out to hold nothing.
  const { base, pieces, header, firstNumber, isLive, isLocked } = playlist;
  if (isLocked || pieces.length === 0 || (header && pieces[0]?.lock)) return NO_TRACKS;
  if (header) return (await lookInto(header, access)) ?? NO_TRACKS;
  // Of ten live pieces the last three are tried, from index 7 on; of two, both. A film is tried
  // from its first piece.
  const first = isLive ? Math.max(0, pieces.length - LIVE_START) : 0;
  const askForKey = async (url: URL) => {
    const answer = await access.ask(url);
    access.hold(url, answer);
    return answer;
  };
  for (const [index, { address, range, lock }] of pieces.slice(first, first + LIVE_START).entries()) {
    const url = readWebAddress(address, base);
    // The lock needs the piece's number in the whole stream: with a first number of 100, the
    // second piece tried from index 7 on is 108.
    const open = lock && (await openLock(lock, firstNumber + first + index, base, askForKey));
    if (open === null) return NO_TRACKS;
    const tracks = url && (await lookInto({ url, range, open }, access));
    // NO_TRACKS is an object and ends the search here, so a piece that could not be fetched is not
    // followed by another. Only null, for an empty piece, a playlist or an unusable address, goes
    // on to the next.
    if (tracks) return tracks;
  }
  // Some servers list pieces without end that hold nothing.
  throw new MediaError('noMedia');
}

/** Null when there is not a single byte, or another playlist. */
async function lookInto(
  { url, range, open }: { url: URL; range?: string; open?: (bytes: Buffer) => Buffer },
  access: MediaAccess,
): Promise<Tracks | null> {
  let answer: ProviderAnswer;
  try {
    answer = await access.ask(url, range && headerOf(range));
  } catch (error) {
    // A refusal concerns the whole source and has to reach the caller.
    const { status } = error as MediaError;
    if (status === 401 || status === 403) throw error;
    // One piece that is missing says nothing of the others.
    return NO_TRACKS;
  }
  try {
    // Only the beginning is unlocked, and from here on it stands for the whole piece.
    const content = open ? answerWith(open(await answer.look(HEADER_BYTES)), answer) : answer;
    const start = await content.look(FORM_BYTES);
    const form = mediaForm(start);
    if (start.length === 0 || form === 'hls') return null;
    if (form === 'transport-stream') return (await findTracks(content)).tracks;
    const bytes = await content.look(HEADER_BYTES);
    // The size given is that of the beginning alone, so the library takes it for a complete file
    // and does not ask for bytes behind it.
    const input = await openFile({ size: bytes.length, read: async (from, to) => bytes.subarray(from, to) });
    return await readFileTracks(input).catch(() => NO_TRACKS);
  } finally {
    // A part must not be held under an address that stands for the whole file, as other pieces may
    // lie at the same one.
    if (range) answer.close();
    else access.hold(url, answer);
  }
}

/**
 * The facts remain those of the locked answer; only the bytes are new.
 */
const answerWith = (bytes: Buffer, { facts }: ProviderAnswer) =>
  new ProviderAnswer(Readable.from([bytes]), facts, new AbortController());

/** No playlist tells whether a picture consists of two fields: the first quality speaks for all. */
async function lookForFields(
  described: Tracks,
  playlist: PiecePlaylist,
  access: MediaAccess,
): Promise<Tracks> {
  // The fields are read from H.264 descriptions, so for other codecs the extra question is spared.
  if (!described.videoTracks.some(({ codec }) => codec.startsWith('avc'))) return described;
  // Players may find a quality whose pieces can be had.
  const found = await lookIntoPieces(playlist, access).catch(() => NO_TRACKS);
  const isInterlaced = found.videoTracks[0]?.isInterlaced;
  // Unknown is not the same as false, so the tracks stay without the field.
  if (isInterlaced === undefined) return described;
  return { ...described, videoTracks: described.videoTracks.map((track) => ({ ...track, isInterlaced })) };
}

/** Fills in what the main playlist left open. */
function merge(described: Tracks, found: Tracks): Tracks {
  // What the playlist says wins over the piece, except for the codec: this runs only when the
  // playlist named none. A track described as "fra" keeps that language even if the piece says
  // "eng", and takes the codec of the piece. Only the first track found is used, for all of them.
  const fill = <T extends RelayedTrack>(tracks: T[], [known]: T[]): T[] =>
    tracks.map((track) => ({ ...known, ...track, codec: known?.codec ?? '' }));
  const { videoTracks, audioTracks, subtitleTracks } = described;
  return {
    videoTracks: videoTracks.length > 0 ? fill(videoTracks, found.videoTracks) : found.videoTracks,
    audioTracks: audioTracks.length > 0 ? fill(audioTracks, found.audioTracks) : found.audioTracks,
    subtitleTracks,
  };
}

import type { RelayedTrack, RelayedVideoTrack } from '../../../src/native/mediaRelay';
import { readWebAddress } from '../readWebAddress';
import type { Tracks } from '../Tracks';
import { clockAfter } from './markPieces';
import { type Attributes, readAttributes } from './readAttributes';

/** The playlist that names the qualities of a stream. */
export interface MainPlaylist {
  variants: { url: URL; attributes: Attributes }[];
  renditions: Attributes[];
}

export interface Piece {
  /** As the playlist has it: to read those of a long one would take seconds. */
  address: string;
  seconds: number;
  /** "LENGTH@START" or "LENGTH", when it is a part of a longer file. */
  range?: string;
  lock?: PieceLock;
  /** Counts how often the clock of the stream has begun anew. */
  clock: number;
}

/** By AES-128. */
export interface PieceLock {
  /** Where its key lies, as the playlist has it. */
  key: string;
  /** What its first block is mixed with; otherwise the number of the piece. */
  start?: string;
}

/** The playlist that names the pieces of a stream. */
export interface PiecePlaylist {
  base: URL;
  pieces: Piece[];
  /** Of the first piece; that of a live stream rises. */
  firstNumber: number;
  isLive: boolean;
  /** In a way that only players know how to open. */
  isLocked: boolean;
  /** What all pieces have in front, in files of the newer kind. */
  header: { url: URL; range?: string } | null;
}

export function readMainPlaylist(text: string, base: URL): MainPlaylist | null {
  const variants: MainPlaylist['variants'] = [];
  const renditions: Attributes[] = [];
  let attributes: Attributes | null = null;
  for (const line of text.split(/\r?\n/)) {
    if (line.startsWith('#EXT-X-MEDIA:')) renditions.push(readAttributes(line));
    else if (line.startsWith('#EXT-X-STREAM-INF:')) attributes = readAttributes(line);
    else if (attributes && line.trim() !== '' && !line.startsWith('#')) {
      const url = readWebAddress(line, base);
      if (url) variants.push({ url, attributes });
      attributes = null;
    }
  }
  return text.includes('#EXT-X-STREAM-INF:') ? { variants, renditions } : null;
}

const OPEN_LOCK = 'AES-128';

export function readPiecePlaylist(text: string, base: URL): PiecePlaylist {
  const pieces: Piece[] = [];
  let header: PiecePlaylist['header'] = null;
  let seconds = 0;
  let range: string | undefined;
  let lock: PieceLock | undefined;
  let clock = 0;
  for (const line of text.split(/\r?\n/)) {
    if (line.startsWith('#EXTINF:')) seconds = Number.parseFloat(line.slice('#EXTINF:'.length)) || 0;
    else if (line.startsWith('#EXT-X-BYTERANGE:')) range = line.slice('#EXT-X-BYTERANGE:'.length).trim();
    else if (line.startsWith('#EXT-X-MAP:')) {
      const { URI = '', BYTERANGE } = readAttributes(line);
      const url = readWebAddress(URI, base);
      header ??= url && { url, range: BYTERANGE };
    } else if (line.startsWith('#EXT-X-KEY:')) {
      const { METHOD, URI, IV } = readAttributes(line);
      lock = METHOD === OPEN_LOCK && URI ? { key: URI, start: IV } : undefined;
    } else if (line.trim() !== '' && !line.startsWith('#')) {
      pieces.push({ address: line, seconds, range, lock, clock });
      range = undefined;
    } else clock = clockAfter(line, clock);
  }
  return {
    base,
    pieces,
    header,
    firstNumber: Number(/^#EXT-X-MEDIA-SEQUENCE:(\d+)/m.exec(text)?.[1] ?? 0),
    isLive: !/^#EXT-X-(ENDLIST|PLAYLIST-TYPE:VOD)/m.test(text),
    isLocked: /^#EXT-X-KEY:.*METHOD=(?!NONE|AES-128)/m.test(text),
  };
}

/** "LENGTH@START" as a header has it. */
export function headerOf(range: string): string {
  const [length = 0, start = 0] = range.split('@').map(Number);
  return `bytes=${start}-${start + length - 1}`;
}

const SOUND_CODEC = /^(mp4a|ac-3|ec-3|mp3|opus|flac|dts)/i;

/** Of the subtitles, in the order of their tracks. */
export const sideTextsOf = ({ renditions }: MainPlaylist, base: URL): (URL | null)[] =>
  renditions.filter(({ TYPE }) => TYPE === 'SUBTITLES').map(({ URI = '' }) => readWebAddress(URI, base));

/** What the main playlist tells of its tracks; codecs are empty where it is silent. */
export function describeVariants({ variants, renditions }: MainPlaylist): Tracks {
  const codecsOf = ({ CODECS = '' }: Attributes) =>
    CODECS.split(',')
      .map((codec) => codec.trim())
      .filter(Boolean);
  const soundCodec = variants.flatMap(({ attributes }) => codecsOf(attributes)).find(isSound) ?? '';
  const named = (type: string, codec: string): RelayedTrack[] =>
    renditions
      .filter(({ TYPE }) => TYPE === type)
      .map(({ LANGUAGE, NAME, DEFAULT }, number) => ({
        number,
        codec,
        ...(LANGUAGE && { language: LANGUAGE }),
        ...(NAME && { title: NAME }),
        isDefault: DEFAULT === 'YES',
      }));
  const sounds = named('AUDIO', soundCodec);
  return {
    videoTracks: variants
      .filter(({ attributes }) => attributes.RESOLUTION || !codecsOf(attributes).every(isSound))
      .map(({ attributes }, number): RelayedVideoTrack => {
        const [width, height] = (attributes.RESOLUTION ?? '').split('x').map(Number);
        const { 'FRAME-RATE': frameRate, BANDWIDTH } = attributes;
        return {
          number,
          codec: codecsOf(attributes).find((codec) => !isSound(codec)) ?? '',
          ...(width && height && { width, height }),
          ...(frameRate && { frameRate: Number(frameRate) }),
          ...(BANDWIDTH && { bitrate: Number(BANDWIDTH) }),
        };
      }),
    audioTracks: sounds.length > 0 || !soundCodec ? sounds : [{ number: 0, codec: soundCodec }],
    subtitleTracks: named('SUBTITLES', 'webvtt'),
  };
}

const isSound = (codec: string) => SOUND_CODEC.test(codec);

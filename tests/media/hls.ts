import { createCipheriv } from 'node:crypto';
import { sendText } from '../provider/reply';
import { formatClock } from './formatClock';
import type { Recording } from './recording';
import type { StreamSource } from './StreamSource';
import { FIRST_SECOND } from './TransportLoop';
import { STREAM_CLOCK } from './transportPacket';

interface PictureTrack {
  recording: Recording;
  height: number;
  bitsPerSecond: number;
}

interface SideTrack {
  name: string;
  language: string;
}

export interface HlsStream {
  /** Of a film; a live stream has no end. */
  seconds?: number;
  pictures: readonly PictureTrack[];
  /** Without them each picture has its own sound. The first one is the default. */
  sounds?: readonly (SideTrack & { recording: Recording })[];
  subtitles?: readonly SideTrack[];
  /** Locks the pieces. */
  key?: Buffer;
  /** The clock begins anew after so many pieces each, as it does around advertising. */
  piecesOfOneClock?: number;
  /** The server says that its playlists are just bytes. */
  isDisguised?: boolean;
}

export const PLAYLIST_TYPE = 'application/vnd.apple.mpegurl';
const PIECE_SECONDS = 4;
const LIVE_PIECES = 6;

/**
 * A stream in pieces. Below its address lie "360p.m3u8", "sound-en.m3u8" and "text-en.m3u8" with the pieces "360p/0.ts"
 * and so on, and the key.
 */
export function hls({
  seconds,
  pictures,
  sounds = [],
  subtitles = [],
  key,
  piecesOfOneClock = Number.POSITIVE_INFINITY,
  isDisguised,
}: HlsStream): StreamSource {
  const playlistType = isDisguised ? 'application/octet-stream' : PLAYLIST_TYPE;
  const recordings = new Map<string, Recording>([
    ...pictures.map(({ height, recording }) => [`${height}p`, recording] as const),
    ...sounds.map(({ language, recording }) => [`sound-${language}`, recording] as const),
  ]);

  const clockOf = (piece: number) => Math.floor(piece / piecesOfOneClock);
  /** What the clock of a piece leaves out. */
  const secondsBefore = (piece: number) => (clockOf(piece) * piecesOfOneClock || 0) * PIECE_SECONDS;

  function mainPlaylist(folder: string): string {
    const sideTracks = (type: string, group: string, tracks: readonly SideTrack[]) =>
      tracks.map(
        ({ name, language }, index) =>
          `#EXT-X-MEDIA:TYPE=${type},GROUP-ID="${group}",NAME="${name}",LANGUAGE="${language}",DEFAULT=${
            type === 'AUDIO' && index === 0 ? 'YES' : 'NO'
          },AUTOSELECT=YES,URI="${folder}${group}-${language}.m3u8"`,
      );
    const groups = `${sounds.length ? ',AUDIO="sound"' : ''}${subtitles.length ? ',SUBTITLES="text"' : ''}`;
    return [
      '#EXTM3U',
      ...sideTracks('AUDIO', 'sound', sounds),
      ...sideTracks('SUBTITLES', 'text', subtitles),
      ...pictures.flatMap(({ height, bitsPerSecond }) => [
        `#EXT-X-STREAM-INF:BANDWIDTH=${bitsPerSecond},RESOLUTION=${(height * 16) / 9}x${height},CODECS="avc1.42c01f,mp4a.40.2"${groups}`,
        `${folder}${height}p.m3u8`,
      ]),
      '',
    ].join('\n');
  }

  function trackPlaylist(track: string, folder: string, now: number): string {
    const next = Math.floor((seconds ?? now) / PIECE_SECONDS);
    const first = seconds ? 0 : next - LIVE_PIECES;
    const ending = recordings.has(track) ? 'ts' : 'vtt';
    return [
      '#EXTM3U',
      '#EXT-X-VERSION:3',
      `#EXT-X-TARGETDURATION:${PIECE_SECONDS}`,
      `#EXT-X-MEDIA-SEQUENCE:${first}`,
      `#EXT-X-DISCONTINUITY-SEQUENCE:${clockOf(first)}`,
      ...(key ? [`#EXT-X-KEY:METHOD=AES-128,URI="${folder}key"`] : []),
      ...Array.from({ length: next - first }, (_, index) => first + index).flatMap((piece) => [
        ...(piece > first && clockOf(piece) > clockOf(piece - 1) ? ['#EXT-X-DISCONTINUITY'] : []),
        `#EXTINF:${PIECE_SECONDS},`,
        `${folder}${track}/${piece}.${ending}`,
      ]),
      ...(seconds ? ['#EXT-X-ENDLIST'] : []),
      '',
    ].join('\n');
  }

  function subtitlePiece(track: string, number: number): string {
    const from = number * PIECE_SECONDS;
    const time = (second: number) => new Date(second * 1000).toISOString().slice(11, 23);
    const name = subtitles.find(({ language }) => track === `text-${language}`)?.name;
    return `WEBVTT
X-TIMESTAMP-MAP=LOCAL:${time(secondsBefore(number))},MPEGTS:${FIRST_SECOND * STREAM_CLOCK}

${time(from)} --> ${time(from + PIECE_SECONDS)}
${name} ${formatClock(seconds ? from : from % 60)}
`;
  }

  function lock(piece: Buffer, number: number): Buffer {
    if (!key) return piece;
    const start = Buffer.alloc(16);
    start.writeUInt32BE(number, 12);
    const cipher = createCipheriv('aes-128-cbc', key, start);
    return Buffer.concat([cipher.update(piece), cipher.final()]);
  }

  return {
    isInPieces: true,
    prepare: () => Promise.all([...recordings.values()].map((recording) => recording())),
    async answer({ response, part, folder, airTime }) {
      const [, track = '', number] = /^([^/.]+)(?:\.m3u8|\/(\d+)\.\w+)$/.exec(part) ?? [];
      const recording = recordings.get(track);
      const isOneTrack = pictures.length === 1 && sounds.length + subtitles.length === 0;
      if (part === 'key' && key) {
        response.writeHead(200, { 'Content-Type': 'application/octet-stream' }).end(key);
      } else if (number !== undefined && recording) {
        const from = Number(number) * PIECE_SECONDS;
        const loop = await recording();
        const plain = loop.segment(from, from + PIECE_SECONDS, -secondsBefore(Number(number)));
        const piece = lock(plain, Number(number));
        response.writeHead(200, { 'Content-Type': 'video/mp2t', 'Content-Length': piece.length }).end(piece);
      } else if (number !== undefined) {
        sendText(response, subtitlePiece(track, Number(number)), 'text/vtt');
      } else if (track) {
        sendText(response, trackPlaylist(track, '', airTime()), playlistType);
      } else if (isOneTrack) {
        sendText(response, trackPlaylist(`${pictures[0]?.height}p`, folder, airTime()), playlistType);
      } else {
        sendText(response, mainPlaylist(folder), playlistType);
      }
    },
  };
}

/** As providers do that share their viewers out among several machines. */
export function behindRedirect(source: StreamSource): StreamSource {
  const place = 'moved/';
  return {
    ...source,
    answer(exchange) {
      const { response, part, folder } = exchange;
      if (!part.startsWith(place)) {
        response.writeHead(302, { Location: `${folder}${place}index.m3u8` }).end();
        return;
      }
      const rest = part.slice(place.length);
      return source.answer({ ...exchange, part: rest === 'index.m3u8' ? '' : rest, folder: '' });
    },
  };
}

/** Whoever asks at its own address is another viewer, who takes the place of the one before. */
export function withOneSeat(source: StreamSource): StreamSource {
  let seats = 0;
  return {
    ...source,
    answer(exchange) {
      const { response, part, folder } = exchange;
      const [, seat, rest = ''] = /^seat-(\d+)\/(.*)$/.exec(part) ?? [];
      if (!seat) response.writeHead(302, { Location: `${folder}seat-${++seats}/index.m3u8` }).end();
      else if (Number(seat) < seats) response.writeHead(404).end();
      else return source.answer({ ...exchange, part: rest === 'index.m3u8' ? '' : rest, folder: '' });
    },
  };
}

/** Each piece begins, and nothing comes of its first picture. */
export const withEndlessPieces = (source: StreamSource): StreamSource => ({
  ...source,
  answer(exchange) {
    const { response } = exchange;
    if (exchange.part.endsWith('.ts')) {
      response.end = ((piece: Buffer) => response.write(piece.subarray(0, 8_000))) as never;
      const writeHead = response.writeHead.bind(response);
      response.writeHead = ((status: number) => writeHead(status)) as never;
    }
    return source.answer(exchange);
  },
});

/** The server has lost some pieces, though its playlists name them. */
export const without = (lost: RegExp, source: StreamSource): StreamSource => ({
  ...source,
  answer: (exchange) =>
    lost.test(exchange.part) ? sendText(exchange.response, '', 'text/plain', 404) : source.answer(exchange),
});

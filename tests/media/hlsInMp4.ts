import { readFile } from 'node:fs/promises';
import { sendText } from '../provider/reply';
import { type Encoding, encode } from './encode';
import { PLAYLIST_TYPE } from './hls';
import { keepOnceDone } from './keepOnceDone';
import { mediaFile } from './mediaFile';
import type { StreamSource } from './StreamSource';

/** One fragment begins with each key frame. */
const FRAGMENT_SECONDS = 2;
const FRAGMENTS_IN_PIECE = 3;

interface Pieces {
  header: Buffer;
  pieces: Buffer[];
}

/** A film whose pieces are fragments of MP4 with one header for all, in the only quality of its playlist. */
export function hlsInMp4(seconds: number, codecs: string, encoding: Partial<Encoding>): StreamSource {
  const file = mediaFile(() =>
    encode({
      seconds,
      outputArguments: ['-tag:v', 'hvc1', '-movflags', '+delay_moov+default_base_moof+frag_keyframe'],
      output: 'film.mp4',
      ...encoding,
    }),
  );
  const read = keepOnceDone(async () => cutFragments(await readFile(await file())));

  async function playlist(): Promise<string> {
    const { pieces } = await read();
    const length = FRAGMENT_SECONDS * FRAGMENTS_IN_PIECE;
    return `#EXTM3U
#EXT-X-VERSION:7
#EXT-X-TARGETDURATION:${length}
#EXT-X-MAP:URI="header.mp4"
${pieces.map((_, number) => `#EXTINF:${Math.min(length, seconds - number * length)},\n${number}.m4s\n`).join('')}#EXT-X-ENDLIST
`;
  }

  return {
    isInPieces: true,
    prepare: read,
    async answer({ response, part, folder }) {
      const { header, pieces } = await read();
      const piece = part === 'header.mp4' ? header : pieces[Number(/^(\d+)\.m4s$/.exec(part)?.[1])];
      if (piece) response.writeHead(200, { 'Content-Length': piece.length }).end(piece);
      else if (part) sendText(response, await playlist(), PLAYLIST_TYPE);
      else {
        const quality = `#EXT-X-STREAM-INF:BANDWIDTH=400000,RESOLUTION=640x360,CODECS="${codecs}"`;
        sendText(response, `#EXTM3U\n${quality}\n${folder}film.m3u8\n`, PLAYLIST_TYPE);
      }
    },
  };
}

function cutFragments(film: Buffer): Pieces {
  const starts: number[] = [];
  let at = 0;
  for (
    let kind = '';
    at < film.length && kind !== 'mfra';
    at += kind === 'mfra' ? 0 : film.readUInt32BE(at)
  ) {
    kind = film.toString('latin1', at + 4, at + 8);
    if (kind === 'moof') starts.push(at);
  }
  const cuts = starts.filter((_, fragment) => fragment % FRAGMENTS_IN_PIECE === 0);
  return {
    header: film.subarray(0, starts[0]),
    pieces: cuts.map((start, piece) => film.subarray(start, cuts[piece + 1] ?? at)),
  };
}

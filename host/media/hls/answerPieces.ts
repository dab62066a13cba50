/*
 * Serves playlists and pieces to a converter under the relay's own names. Playlists are rewritten
 * so that each piece address carries a mark; when the piece is asked for, the mark and the first
 * time found in it give its place. Pieces from a film of several clocks are then sent with their
 * times moved to that place, and others go out as they are.
 */
import { once } from 'node:events';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { FORM_BYTES, mediaForm } from '../mediaForm';
import type { ProviderAnswer } from '../ProviderAnswer';
import type { RelayedSource } from '../RelayedSource';
import { readText } from '../readText';
import { mediaHeaders, sendAnswer, sendText } from '../sendAnswer';
import { serve } from '../serve';
import { readFirstTime } from '../transport/readFirstTime';
import { steadyPackets } from '../transport/steadyPackets';
import { markPieces, readMark } from './markPieces';
import type { PieceTimes } from './PieceTimes';
import { type Rename, rewritePlaylist } from './rewritePlaylist';
import { startPlaylistAt } from './startPlaylistAt';

/** Some versions of the converter read them, and none by the clock of the pieces. */
const TEXTS = /^#EXT-X-MEDIA:.*TYPE=SUBTITLES.*\n/gm;

/**
 * Answers a converter that reads a playlist and its pieces. It gives up what fails once, goes by the clock of the pieces
 * even where that begins anew, and finds no place in pieces of MP4.
 */
export const answerPieces = (
  source: RelayedSource,
  times: PieceTimes,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> =>
  serve(source, '/', request, response, async ({ url, name, asked, signal }) => {
    const answer = await source.pieces.ask(url, { range: request.headers.range, signal });
    const form = mediaForm(await answer.look(FORM_BYTES));
    if (form === 'hls') {
      // A missing parameter gives 0 and an unreadable one NaN; neither is above 0, so the list is
      // sent from its beginning.
      const from = Number(asked.searchParams.get('from'));
      // A main playlist leads to further lists that are asked for separately, so the start has to
      // travel in their names. Pieces do not need it.
      const rename: Rename = (to, ending) =>
        source.links.nameOf(to, ending) + (from > 0 && ending === 'm3u8' ? `?from=${from}` : '');
      const rewritten = rewritePlaylist(await readText(answer), answer.facts.url, rename);
      const playlist = markPieces(rewritten.replace(TEXTS, ''));
      sendText(response, from > 0 ? startPlaylistAt(playlist, from) : playlist, 'm3u8');
      return;
    }
    const mark = readMark(asked.searchParams);
    const time = mark && form === 'transport-stream' ? await readFirstTime(answer) : undefined;
    // Also called without a time, as for MP4: the piece still counts for how far the film has been
    // read.
    const startsAt = mark ? times.note(time, mark) : 0;
    // Without a first time there is nothing to shift from, so such a piece is passed on unchanged.
    if (mark?.isOneOfMany && time !== undefined)
      await sendPackets(steadyPackets(answer, { startsAt, time }), answer, response, signal);
    else await sendAnswer(request, response, answer, name.split('.').at(-1)!);
  });

async function sendPackets(
  packets: AsyncIterable<Buffer>,
  { facts: { status, offset, length, size } }: ProviderAnswer,
  response: ServerResponse,
  signal: AbortSignal,
): Promise<void> {
  // The last byte has to be named, which takes a known length: offset 100 and length 50 give bytes
  // 100-149.
  const isPart = status === 206 && length !== null;
  response.writeHead(isPart ? 206 : 200, {
    ...mediaHeaders('ts'),
    ...(isPart && { 'Content-Range': `bytes ${offset}-${offset + length - 1}/${size ?? '*'}` }),
  });
  // The signal ends the wait for a reader who has left, since a closed response never drains.
  for await (const some of packets) if (!response.write(some)) await once(response, 'drain', { signal });
  response.end();
}

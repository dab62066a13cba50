import type { IncomingMessage, ServerResponse } from 'node:http';
import { rewriteManifest } from './dash/rewriteManifest';
import { sendRepackaged } from './file/sendRepackaged';
import { type Rename, rewritePlaylist } from './hls/rewritePlaylist';
import { startPlaylistAt } from './hls/startPlaylistAt';
import { MediaError } from './MediaError';
import { FORM_BYTES, mediaForm } from './mediaForm';
import type { RelayedSource } from './RelayedSource';
import { readText } from './readText';
import { sendAnswer, sendText } from './sendAnswer';
import { sendOneSound } from './transport/sendOneSound';

/** Answers a player, or the converter, that asks for a name below the folder of the source. */
export async function answerPlayer(
  source: RelayedSource,
  folder: string,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  const asked = new URL(request.url ?? '', 'http://relay');
  const name = asked.pathname.slice(folder.length);
  const url = source.find(name, asked.searchParams);
  if (!url) {
    response.writeHead(404).end();
    return;
  }
  const fileEnd = source.endsBefore(url, request.headers.range);
  const gone = new AbortController();
  response.once('close', () => gone.abort());
  if (response.destroyed) return;
  try {
    const from = asked.searchParams.get('from');
    const audio = asked.searchParams.get('audio');
    if (url.href === source.url.href && (from ?? audio) !== null && source.media.form !== 'hls') {
      const wish = { from: Number(from) || 0, ...(audio !== null && { audio: Number(audio) }) };
      const { form, isLive } = source.media;
      if (form === 'transport-stream' && isLive)
        await sendOneSound(await source.reel(), { audio: 0, ...wish }, response, gone.signal);
      else await sendRepackaged(source, wish, response, gone.signal);
    } else if (fileEnd !== null) {
      response.writeHead(416, { 'Content-Range': `bytes */${fileEnd}` }).end();
    } else await passOn(source, folder, name, url, request, response, gone.signal);
  } catch (error) {
    // Everything else only says that the player has gone.
    if (error instanceof MediaError) source.fail(error);
    if (response.destroyed || response.writableEnded) return;
    if (!response.headersSent) response.writeHead((error as MediaError).status ?? 502).end();
    // What has arrived must reach the player before the connection goes.
    else response.write('', () => response.destroy());
  }
}

async function passOn(
  source: RelayedSource,
  folder: string,
  name: string,
  url: URL,
  request: IncomingMessage,
  response: ServerResponse,
  signal: AbortSignal,
): Promise<void> {
  const method = request.method === 'HEAD' ? 'HEAD' : 'GET';
  const answer = await source.ask(url, { method, range: request.headers.range, signal });
  const form = mediaForm(await answer.look(FORM_BYTES));
  const home = answer.facts.url;
  if (form === 'hls') {
    const from = Number(new URL(request.url ?? '', 'http://relay').searchParams.get('from'));
    const rename: Rename = (to, ending) =>
      source.nameOf(to, ending) + (from > 0 && ending === 'm3u8' ? `?from=${from}` : '');
    const playlist = rewritePlaylist(await readText(answer), home, rename);
    sendText(response, from > 0 ? startPlaylistAt(playlist, from) : playlist, 'm3u8');
  } else if (form === 'dash') {
    const rename = (to: URL) => folder + source.nameOfFolder(to);
    sendText(response, rewriteManifest(await readText(answer), home, rename), 'mpd');
  } else await sendAnswer(request, response, answer, name.split('.').at(-1)!);
}

import type { IncomingMessage, ServerResponse } from 'node:http';
import { rewriteManifest } from './dash/rewriteManifest';
import { sendRepackaged } from './file/sendRepackaged';
import { type Rename, rewritePlaylist } from './hls/rewritePlaylist';
import { FORM_BYTES, mediaForm } from './mediaForm';
import type { RelayedSource } from './RelayedSource';
import { readText } from './readText';
import { sendAnswer, sendText } from './sendAnswer';
import { type Question, serve } from './serve';
import { sendOneSound } from './transport/sendOneSound';

/** Players ask for them again and again. */
const LIST = /\.(m3u8|mpd)$/;

/** Answers a player, or the converter, that asks for a name below the folder of the source. */
export function answerPlayer(
  source: RelayedSource,
  folder: string,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  return serve(source, folder, request, response, async (question) => {
    const { url, asked, signal } = question;
    const fileEnd = source.questions.endsBefore(url, request.headers.range);
    const from = asked.searchParams.get('from');
    const audio = asked.searchParams.get('audio');
    if (url.href === source.url.href && (from ?? audio) !== null) {
      const wish = { from: Number(from) || 0, ...(audio !== null && { audio: Number(audio) }) };
      if (source.transport && source.media.isLive)
        await sendOneSound(source.transport, { audio: 0, ...wish }, response, signal);
      else await sendRepackaged(source, wish, response, signal);
    } else if (fileEnd !== null) {
      response.writeHead(416, { 'Content-Range': `bytes */${fileEnd}` }).end();
    } else await passOn(source, folder, question, request, response);
  });
}

async function passOn(
  source: RelayedSource,
  folder: string,
  { url, name, signal }: Question,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  const method = request.method === 'HEAD' ? 'HEAD' : 'GET';
  const ask = { method, range: request.headers.range, signal } as const;
  const answer = await (LIST.test(name) ? source.pieces.ask(url, ask) : source.questions.ask(url, ask));
  const form = mediaForm(await answer.look(FORM_BYTES));
  const home = answer.facts.url;
  if (form === 'hls') {
    const rename: Rename = (to, ending) => source.links.nameOf(to, ending);
    sendText(response, rewritePlaylist(await readText(answer), home, rename), 'm3u8');
  } else if (form === 'dash') {
    const rename = (to: URL) => folder + source.links.nameOfFolder(to);
    sendText(response, rewriteManifest(await readText(answer), home, rename), 'mpd');
  } else await sendAnswer(request, response, answer, name.split('.').at(-1)!);
}

import type { IncomingMessage, ServerResponse } from 'node:http';
import type { ProviderAnswer } from './ProviderAnswer';

// Never what the provider says: nothing that it sends may pass for a page or a script of ours.
const TYPES: Record<string, string> = {
  m3u8: 'application/vnd.apple.mpegurl',
  mpd: 'application/dash+xml',
  ts: 'video/mp2t',
  mp4: 'video/mp4',
  m4s: 'video/mp4',
  m4v: 'video/mp4',
  m4a: 'audio/mp4',
  mkv: 'video/x-matroska',
  webm: 'video/webm',
  mp3: 'audio/mpeg',
  aac: 'audio/aac',
  ogg: 'audio/ogg',
  flac: 'audio/flac',
  wav: 'audio/wav',
  vtt: 'text/vtt',
};

export const mediaHeaders = (ending: string) => ({
  'Content-Type': TYPES[ending] ?? 'application/octet-stream',
  'Cache-Control': 'no-store',
});

export function sendText(response: ServerResponse, text: string, ending: string): void {
  const body = Buffer.from(text);
  response.writeHead(200, { ...mediaHeaders(ending), 'Content-Length': body.length }).end(body);
}

/** Passes on what the provider sends, no faster than the player takes it. */
export async function sendAnswer(
  request: IncomingMessage,
  response: ServerResponse,
  answer: ProviderAnswer,
  ending: string,
): Promise<void> {
  const { status, offset, length, size, takesRanges, date } = answer.facts;
  const isPart = status === 206 && request.headers.range !== undefined && length !== null;
  response.writeHead(isPart ? 206 : 200, {
    ...mediaHeaders(ending),
    'Accept-Ranges': takesRanges ? 'bytes' : 'none',
    ...(length !== null && { 'Content-Length': length }),
    ...(isPart && { 'Content-Range': `bytes ${offset}-${offset + length - 1}/${size ?? '*'}` }),
    // Players set their clock for live streams by it.
    ...(date && { Date: date }),
  });
  if (request.method === 'HEAD') {
    answer.close();
    response.end();
  } else await answer.sendTo(response);
}

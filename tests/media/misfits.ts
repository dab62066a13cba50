import { chance } from '../provider/random';
import { sendText } from '../provider/reply';
import { PLAYLIST_TYPE } from './hls';
import { repeatWhileOpen } from './repeatWhileOpen';
import type { StreamSource } from './StreamSource';

/** What providers send in place of a stream. */
export const refusal: StreamSource = {
  answer: ({ response }) => sendText(response, 'Forbidden', 'text/plain', 403),
};

export const webPage: StreamSource = {
  answer: ({ response }) =>
    sendText(
      response,
      '<!DOCTYPE html><html><head><title>Welcome</title></head><body><h1>It works!</h1></body></html>',
      'text/html',
    ),
};

/** Noise without an end. */
export const garbage: StreamSource = {
  answer({ request, response }) {
    const noise = Buffer.from(Array.from({ length: 20_000 }, (_, index) => chance(1, index) * 256));
    response.writeHead(200, { 'Content-Type': 'video/mp2t' });
    if (request.method === 'HEAD') return void response.end();
    repeatWhileOpen(response, 100, () => response.write(noise));
  },
};

/** A live playlist that goes on and on, of pieces that hold nothing. */
export const emptyPieces: StreamSource = {
  isInPieces: true,
  answer({ response, part, folder, airTime }) {
    if (part) return sendText(response, '', 'video/mp2t');
    const first = Math.floor(airTime()) - 5;
    const pieces = Array.from({ length: 5 }, (_, index) => `#EXTINF:1,\n${folder}${first + index}.ts\n`);
    const header = `#EXTM3U\n#EXT-X-TARGETDURATION:1\n#EXT-X-MEDIA-SEQUENCE:${first}\n`;
    sendText(response, header + pieces.join(''), PLAYLIST_TYPE);
  },
};

/** Whoever follows it comes back to it. */
export const playlistOfItself: StreamSource = {
  isInPieces: true,
  answer: ({ response }) =>
    sendText(response, '#EXTM3U\n#EXT-X-STREAM-INF:BANDWIDTH=400000\n?again\n', PLAYLIST_TYPE),
};

export const redirectToOtherScheme: StreamSource = {
  answer: ({ response }) => void response.writeHead(302, { Location: 'ftp://127.0.0.1/stream.ts' }).end(),
};

export const playlistOfOtherSchemes: StreamSource = {
  answer: ({ response }) =>
    sendText(
      response,
      `#EXTM3U
#EXT-X-TARGETDURATION:4
#EXT-X-KEY:METHOD=AES-128,URI="file:///etc/hostname"
#EXTINF:4,
file:///etc/passwd
#EXTINF:4,
ftp://127.0.0.1/stream.ts
#EXTINF:4,
concat:/etc/passwd|/etc/hostname
#EXT-X-ENDLIST
`,
      PLAYLIST_TYPE,
    ),
};

/** A form that the app cannot open. */
export const smoothStreaming: StreamSource = {
  answer: ({ response }) =>
    sendText(
      response,
      '<?xml version="1.0"?><SmoothStreamingMedia MajorVersion="2" MinorVersion="0" Duration="1200000000"/>',
      'text/xml',
    ),
};

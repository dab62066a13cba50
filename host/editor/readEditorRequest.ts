import type { IncomingMessage, ServerResponse } from 'node:http';
import { EDITOR_SECURITY_HEADERS } from '../../src/native/editorSecurityHeaders';
import type { EditorRequest } from '../../src/native/libraryEditorModule';

const MOST_HEADER_BYTES = 8_192;
const MOST_BODY_BYTES = 32_768;

type Refusal = [status: number, word: string];

export function refuse(response: ServerResponse, ...[status, word]: Refusal): void {
  // The rest of a body that is too long is not waited for.
  response
    .writeHead(status, { ...EDITOR_SECURITY_HEADERS, Connection: 'close' })
    .end(JSON.stringify({ error: word }));
}

/**
 * A request as the app takes it, or why it never gets there. A page of another site that has made its name lead here is
 * told by the `Host` or `Origin` that its browser sends.
 */
export async function readEditorRequest(
  request: IncomingMessage,
  host: string,
): Promise<Omit<EditorRequest, 'serverId' | 'requestId'> | { refusal: Refusal }> {
  const headers: Record<string, string> = {};
  let size = 0;
  for (let index = 0; index < request.rawHeaders.length; index += 2) {
    const [given = '', value = ''] = request.rawHeaders.slice(index, index + 2);
    const name = given.toLowerCase();
    if (Object.hasOwn(headers, name)) return { refusal: [400, 'invalid'] };
    headers[name] = value;
    size += Buffer.byteLength(given) + Buffer.byteLength(value) + 4;
  }
  if (size > MOST_HEADER_BYTES) return { refusal: [413, 'too_large'] };
  const { origin } = headers;
  if (headers.host !== host || (origin !== undefined && origin !== `http://${host}`)) {
    return { refusal: [403, 'denied'] };
  }
  const pieces: Buffer[] = [];
  let length = 0;
  for await (const piece of request as AsyncIterable<Buffer>) {
    length += piece.length;
    if (length > MOST_BODY_BYTES) return { refusal: [413, 'too_large'] };
    pieces.push(piece);
  }
  return {
    method: request.method ?? '',
    path: request.url ?? '',
    headers,
    ...(length > 0 && { body: Buffer.concat(pieces).toString('utf8') }),
  };
}

import type { ServerResponse } from 'node:http';

const PIECE_CHARACTERS = 65_536;

export function sendJson(response: ServerResponse, value: unknown, status = 200): void {
  const body = Buffer.from(JSON.stringify(value));
  response.writeHead(status, { 'Content-Type': 'application/json', 'Content-Length': body.length });
  response.end(body);
}

export function sendText(response: ServerResponse, text: string, type: string, status = 200): void {
  const body = Buffer.from(text);
  response.writeHead(status, { 'Content-Type': type, 'Content-Length': body.length });
  response.end(body);
}

/** A text can be at most half a gigabyte long, a guide can be longer. */
export function joinParts(parts: Iterable<string>): Buffer {
  const pieces: Buffer[] = [];
  let pending = '';
  for (const part of parts) {
    pending += part;
    if (pending.length < PIECE_CHARACTERS) continue;
    pieces.push(Buffer.from(pending));
    pending = '';
  }
  return Buffer.concat([...pieces, Buffer.from(pending)]);
}

export function* jsonArray(items: Iterable<unknown>): Generator<string> {
  let separator = '[';
  for (const item of items) {
    yield separator + JSON.stringify(item);
    separator = ',';
  }
  yield separator === '[' ? '[]' : ']';
}

import { once } from 'node:events';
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

/** Sends a body of any length in pieces, no faster than the reader takes it. */
export async function sendPieces(response: ServerResponse, parts: Iterable<string>): Promise<void> {
  let pending = '';
  for (const part of parts) {
    pending += part;
    if (pending.length < PIECE_CHARACTERS) continue;
    if (response.destroyed) return;
    if (!response.write(pending)) await Promise.race([once(response, 'drain'), once(response, 'close')]);
    pending = '';
  }
  response.end(pending);
}

export function* jsonArray(items: Iterable<unknown>): Generator<string> {
  let separator = '[';
  for (const item of items) {
    yield separator + JSON.stringify(item);
    separator = ',';
  }
  yield separator === '[' ? '[]' : ']';
}

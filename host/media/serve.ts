import type { IncomingMessage, ServerResponse } from 'node:http';
import { MediaError } from './MediaError';
import type { RelayedSource } from './RelayedSource';

export interface Question {
  /** At the provider. */
  url: URL;
  /** By which the relay calls it. */
  name: string;
  asked: URL;
  /** Aborted when the player has gone. */
  signal: AbortSignal;
}

/** Finds what a name below the folder of the source leads to, and tells the source why it cannot be had. */
export async function serve(
  source: RelayedSource,
  folder: string,
  request: IncomingMessage,
  response: ServerResponse,
  answer: (question: Question) => Promise<void>,
): Promise<void> {
  const asked = new URL(request.url ?? '', 'http://relay');
  const name = asked.pathname.slice(folder.length);
  const url = source.links.find(name, asked.searchParams);
  if (!url) {
    response.writeHead(404).end();
    return;
  }
  const gone = new AbortController();
  response.once('close', () => gone.abort());
  if (response.destroyed) return;
  try {
    await answer({ url, name, asked, signal: gone.signal });
  } catch (error) {
    // Everything else only says that the player has gone.
    if (error instanceof MediaError) source.failures.note(error);
    if (response.destroyed || response.writableEnded) return;
    if (!response.headersSent) response.writeHead((error as MediaError).status ?? 502).end();
    // What has arrived must reach the player before the connection goes.
    else response.write('', () => response.destroy());
  }
}

import type { IncomingMessage, ServerResponse } from 'node:http';
import { servePage } from '../server/servePage';
import type { ServedPage } from './ServedPage';

/** Even a slow computer has shown the first screen by then. */
const FIRST_SCREEN_SECONDS = 30;
const LOOK_AGAIN = '/look-again';

/**
 * A newer page that shows nothing cannot lead back from there, so the browser looks again by itself. Where the page
 * works, the empty answer leaves everything as it is.
 */
export function leadBackFromBlack(
  page: ServedPage,
): Record<string, (request: IncomingMessage, response: ServerResponse) => Promise<void>> {
  return {
    '/': async (_request, response) => {
      if (!page.hasShownItself) response.setHeader('Refresh', `${FIRST_SCREEN_SECONDS};url=${LOOK_AGAIN}`);
      await servePage(page.directory, '/', response);
    },
    [LOOK_AGAIN]: async (_request, response) => {
      if (page.hasShownItself) response.writeHead(204).end();
      else {
        page.giveUp();
        response.writeHead(302, { Location: '/' }).end();
      }
    },
  };
}

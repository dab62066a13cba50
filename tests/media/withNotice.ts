import { behindRedirect } from './hls';
import type { StreamSource } from './StreamSource';
import { notice } from './usualStreams';

/** Below the channel's own folder. */
const PLACE = 'notice/';

/** Players ask for a list several times before they show anything, and for the second piece once they play. */
const SECOND_PIECE = /\/1\.ts$/;

/** Whoever comes first gets a short film in place of the channel, with what the provider has to say. */
export function withNotice(channel: StreamSource): StreamSource {
  const title = 'Your account expires soon';
  const film = channel.isInPieces ? behindRedirect(notice(title, 'pieces')) : notice(title, 'stream');
  let isSeen = false;
  return {
    ...channel,
    prepare: () => Promise.all([film.prepare?.(), channel.prepare?.()]),
    async answer(exchange) {
      const { request, part, folder } = exchange;
      const isNotice = part.startsWith(PLACE) || (part === '' && !isSeen);
      if (!isNotice) return channel.answer(exchange);
      isSeen ||= channel.isInPieces ? SECOND_PIECE.test(part) : request.method === 'GET';
      const below = part === '' ? { folder: folder + PLACE } : { part: part.slice(PLACE.length), folder: '' };
      return film.answer({ ...exchange, ...below });
    },
  };
}

import { behindRedirect } from './hls';
import type { StreamSource } from './StreamSource';
import { notice } from './usualStreams';

/** Below the channel's own folder. */
const PLACE = 'notice/';

/** A busy computer may ask for a list several times before it shows anything. */
const LISTED_MS = 15_000;

/** Whoever comes first gets a short film in place of the channel, with what the provider has to say. */
export function withNotice(channel: StreamSource): StreamSource {
  const title = 'Your account expires soon';
  const film = channel.isInPieces ? behindRedirect(notice(title, 'pieces')) : notice(title, 'stream');
  let endsAt = Number.POSITIVE_INFINITY;
  return {
    ...channel,
    prepare: () => Promise.all([film.prepare?.(), channel.prepare?.()]),
    answer(exchange) {
      const { request, part, folder } = exchange;
      if (part.startsWith(PLACE))
        return film.answer({ ...exchange, part: part.slice(PLACE.length), folder: '' });
      const now = performance.now();
      if (part !== '' || now > endsAt) return channel.answer(exchange);
      if (request.method === 'GET') endsAt = Math.min(endsAt, now + (channel.isInPieces ? LISTED_MS : 0));
      return film.answer({ ...exchange, folder: folder + PLACE });
    },
  };
}

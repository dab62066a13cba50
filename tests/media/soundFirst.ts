import { sendText } from '../provider/reply';
import { encode } from './encode';
import { film } from './film';
import { PLAYLIST_TYPE } from './hls';
import { mediaFile } from './mediaFile';
import type { StreamSource } from './StreamSource';

const SECONDS = 30;
/** Of the 25 in a second. */
const LOST_PICTURES = 20;

/** A film in one piece, which was cut out of a longer one: its sound begins at once, its pictures with the next key picture. */
export function soundFirst(title: string): StreamSource {
  const file = mediaFile(() =>
    encode({
      seconds: SECONDS,
      picture: { title, caption: 'Pictures after 0.8 seconds', codec: 'h264' },
      sounds: [{ codec: 'ac3' }],
      outputArguments: [
        ...['-force_key_frames', `${LOST_PICTURES / 25}`],
        ...['-bsf:v', String.raw`noise=drop=lt(n\,${LOST_PICTURES})`],
        ...['-muxdelay', '0', '-muxpreload', '0'],
      ],
      output: 'film.ts',
    }),
  );
  return {
    isInPieces: true,
    prepare: file,
    answer(exchange) {
      const { response, part, folder } = exchange;
      if (part) return film(file).answer(exchange);
      const piece = `#EXTINF:${SECONDS},\n${folder}film.ts`;
      sendText(
        response,
        `#EXTM3U\n#EXT-X-TARGETDURATION:${SECONDS}\n${piece}\n#EXT-X-ENDLIST\n`,
        PLAYLIST_TYPE,
      );
    },
  };
}

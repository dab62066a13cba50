import { readFile } from 'node:fs/promises';
import { encode } from './encode';
import { mediaFile } from './mediaFile';
import { repeatWhileOpen } from './repeatWhileOpen';
import type { StreamSource } from './StreamSource';

/** A minute holds a whole number of frames, all of the same size. */
const ROUND_SECONDS = 60;
const FRAME_BYTES = 288;
const FRAMES = 2500;
const BYTES_PER_SECOND = (FRAMES * FRAME_BYTES) / ROUND_SECONDS;
const HEAD_START_SECONDS = 3;
const TICK_MS = 100;

/** Bare MP3 without an end, as radio stations send it. */
export function mp3Radio(): StreamSource {
  const file = mediaFile(() =>
    encode({
      seconds: ROUND_SECONDS + 1,
      sounds: [{ codec: 'mp3' }],
      outputArguments: ['-write_xing', '0', '-id3v2_version', '0', '-reservoir', '0'],
      output: 'radio.mp3',
    }),
  );
  return {
    prepare: file,
    async answer({ request, response, airTime }) {
      const recording = await readFile(await file());
      // The encoder has to run in first.
      const round = recording.subarray(2 * FRAME_BYTES, (2 + FRAMES) * FRAME_BYTES);
      response.writeHead(200, { 'Content-Type': 'audio/mpeg' });
      if (request.method === 'HEAD') return void response.end();

      const start = airTime() - HEAD_START_SECONDS;
      let sent = 0;
      repeatWhileOpen(response, TICK_MS, () => {
        const due = Math.floor((airTime() - start) * BYTES_PER_SECOND);
        while (sent < due) {
          const place = sent % round.length;
          const piece = round.subarray(place, place + due - sent);
          response.write(piece);
          sent += piece.length;
        }
      });
    },
  };
}

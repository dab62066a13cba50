import { readFile } from 'node:fs/promises';
import { encode } from './encode';
import { keepOnceDone } from './keepOnceDone';
import { mediaFile } from './mediaFile';

const ROUND_SECONDS = 120;
/** More than four hours, whose index takes over ten megabytes. */
const ROUNDS = 130;

/** An MP4 file as long as nobody watches, which shows the same two minutes again and again. */
export function longFilm(
  title: string,
  caption: string,
  outputArguments: readonly string[] = [],
): () => Promise<string> {
  const round = mediaFile(() =>
    encode({
      seconds: ROUND_SECONDS,
      picture: { title, caption, codec: 'h264' },
      sounds: [{ codec: 'aac' }],
      outputArguments: ['-crf', '40', '-b:a:0', '16k'],
      output: 'round.mp4',
    }),
  );
  return keepOnceDone(async () => {
    const bytes = await readFile(await round());
    return mediaFile(() => ({
      inputs: { 'round.mp4': bytes },
      arguments: [
        ...['-stream_loop', `${ROUNDS - 1}`, '-i', 'round.mp4', '-c', 'copy'],
        ...outputArguments,
        'film.mp4',
      ],
      output: 'film.mp4',
    }))();
  });
}

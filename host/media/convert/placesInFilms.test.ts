import { expect, test } from 'vitest';
import { film } from '../../../tests/media/film';
import { filmWithTracks, MP4_IN_TWO_LANGUAGES } from '../../../tests/media/filmWithTracks';
import { mediaFile } from '../../../tests/media/mediaFile';
import { startTestConverter } from '../../../tests/stage/startTestConverter';
import { startTestServer } from '../../http/startTestServer';

/** So large that the relay keeps no more than its ends: noise cannot be made smaller. */
const largeFilm = mediaFile(() => {
  const { inputs, arguments: options, output } = filmWithTracks('Large film', MP4_IN_TWO_LANGUAGES);
  const noise = ['-filter_complex', 'anoisesrc=duration=120:sample_rate=192000[noise]'];
  return {
    inputs,
    arguments: [
      ...options.slice(0, -1),
      ...noise,
      '-map',
      '[noise]',
      '-c:a:2',
      'flac',
      '-strict',
      '-2',
      output,
    ],
    output,
  };
});

test('texts of an MP4 film take no connection of their own', { timeout: 600_000 }, async () => {
  const { open, convert } = await startTestConverter();
  const file = film(largeFilm);
  await file.prepare?.();
  const asked: string[] = [];
  const address = await startTestServer((request, response) => {
    asked.push(request.headers.range ?? '');
    void file.answer({ request, response, part: '', folder: '', airTime: () => 0 });
  });
  const { id } = await open(address);
  asked.length = 0;
  let arrived = 0;
  for await (const part of convert(id, { from: 61, subtitles: 0 })) {
    if (part.kind === 'media') arrived += part.bytes.length;
    if (arrived > 500_000) break;
  }
  expect(asked).toHaveLength(1);
});

import { type ArchiveFaults, archive, type PastTime } from './archive';
import { broadcast } from './broadcast';
import { encode } from './encode';
import { film } from './film';
import { hls } from './hls';
import { mediaFile } from './mediaFile';
import { television } from './recording';
import type { StreamSource } from './StreamSource';

const FILM_SECONDS = 120;

/** A channel is sent as one stream, or in pieces to whoever asks for a playlist. */
export function usualChannel(title: string, form: 'stream' | 'pieces'): StreamSource {
  const recording = television({ title });
  return form === 'stream'
    ? broadcast(recording)
    : hls({ pictures: [{ recording, height: 360, bitsPerSecond: 400_000 }] });
}

export const pastProgramme = (title: string, time: PastTime, faults?: ArchiveFaults): StreamSource =>
  archive(television({ title, caption: 'Catch-up' }), time, faults);

const NOTICE_SECONDS = 10;

/** A short film in place of a channel, by which the provider tells its viewers something. */
export const notice = (title: string, form: 'stream' | 'pieces'): StreamSource =>
  form === 'stream'
    ? pastProgramme(title, { startMs: 0, seconds: NOTICE_SECONDS }, { sends: 'the whole without a length' })
    : hls({
        seconds: NOTICE_SECONDS,
        pictures: [{ recording: television({ title }), height: 360, bitsPerSecond: 400_000 }],
      });

export const usualFilm = (title: string, ending: 'mp4' | 'mkv'): StreamSource =>
  film(
    mediaFile(() =>
      encode({
        seconds: FILM_SECONDS,
        picture: { title, codec: 'h264' },
        sounds: [{ codec: 'aac' }],
        output: `film.${ending}`,
      }),
    ),
  );

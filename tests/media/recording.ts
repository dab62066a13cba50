import { readFile } from 'node:fs/promises';
import type { Picture } from './drawPicture';
import {
  type Encoding,
  encode,
  isOfStation,
  PICTURE_INPUTS,
  type SoundTrack,
  STATION_LEAD_SECONDS,
} from './encode';
import { filmSubtitles } from './filmWithTracks';
import { keepOnceDone } from './keepOnceDone';
import { mediaFile } from './mediaFile';
import { FIRST_SECOND, TransportLoop } from './TransportLoop';

export interface Programme {
  picture?: Encoding['picture'];
  sounds?: readonly SoundTrack[];
  /** Of the sounds, and of as many DVB subtitles. */
  languages?: readonly string[];
  /** Of a round; a minute by default, so that the picture shows the seconds of the clock on the wall. */
  seconds?: number;
  /** No decoder can begin anywhere, though the stream says what it is. */
  hasNoKeyPictures?: boolean;
}

const WITHOUT_KEY_PICTURES = ['-flags:v', '+global_header', '-bsf:v', 'noise=drop=key,dump_extra=freq=all'];

export type Recording = () => Promise<TransportLoop>;

/** A whole number of frames fits into a minute at this rate. */
export const AAC = { codec: 'aac', sampleRate: 32_000 } as const;

/** A transport stream that can be sent again and again. */
export function recording(programme: Programme): Recording {
  const { picture, sounds = [], languages = [], seconds = 60, hasNoKeyPictures } = programme;
  const firstSecond = FIRST_SECOND - (isOfStation(picture) ? STATION_LEAD_SECONDS : 0);
  const firstSubtitle = (picture ? PICTURE_INPUTS : 0) + sounds.length;
  const file = mediaFile(() =>
    encode({
      // The encoders have to run on past the end for a round without a gap.
      seconds: seconds + 1,
      picture,
      sounds,
      ...(languages.length > 0 && {
        inputs: { 'dvb.sup': filmSubtitles('dvb') },
        inputArguments: languages.flatMap(() => ['-fix_sub_duration', '-i', 'dvb.sup']),
      }),
      outputArguments: [
        ...languages.flatMap((language, track) => [
          ...[
            `-metadata:s:a:${track}`,
            `language=${language}`,
            `-metadata:s:s:${track}`,
            `language=${language}`,
          ],
          ...['-map', `${firstSubtitle + track}`, `-c:s:${track}`, 'dvbsub', '-t', `${seconds + 1}`],
        ]),
        ...(hasNoKeyPictures ? WITHOUT_KEY_PICTURES : []),
        ...['-output_ts_offset', `${firstSecond}`, '-muxdelay', '0', '-muxpreload', '0'],
        // Each frame of sound by itself, so that the round can end between two of them.
        ...['-pes_payload_size', '0'],
      ],
      output: 'recording.ts',
    }),
  );
  return keepOnceDone(async () => new TransportLoop(await readFile(await file()), seconds));
}

/** What most channels are. */
export const television = (picture: Picture): Recording =>
  recording({ picture: { ...picture, codec: 'h264', isLive: true }, sounds: [AAC] });

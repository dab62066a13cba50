import { alternate } from './alternate';
import { archive } from './archive';
import { type BroadcastOptions, broadcast } from './broadcast';
import { dashFilm } from './dash';
import { type Encoding, encode, type SoundTrack, TRACK_TONES } from './encode';
import { type FilmOptions, film } from './film';
import {
  EVERYTHING,
  filmWithTracks,
  MATROSKA_IN_TWO_LANGUAGES,
  MP4_IN_TWO_LANGUAGES,
} from './filmWithTracks';
import { fallsSilent, goesAway } from './goesAway';
import { behindRedirect, type HlsStream, hls, withEndlessPieces, withOneSeat, without } from './hls';
import { hlsInMp4 } from './hlsInMp4';
import { largeFilm } from './largeFilm';
import { longFilm } from './longFilm';
import { mediaFile } from './mediaFile';
import {
  emptyPieces,
  garbage,
  playlistOfItself,
  playlistOfOtherSchemes,
  redirectToOtherScheme,
  refusal,
  smoothStreaming,
  webPage,
} from './misfits';
import { mp3Radio } from './radio';
import { AAC, recording, television } from './recording';
import type { StreamSource } from './StreamSource';
import type { SentWhole } from './sendWhole';
import { soundFirst } from './soundFirst';
import { notice, usualChannel } from './usualStreams';
import { withNotice } from './withNotice';

interface StreamToTry {
  /** What the address ends in. */
  ending: string;
  source(title: string): StreamSource;
}

const FILM_SECONDS = 120;
const LANGUAGES = [
  { name: 'English', language: 'en' },
  { name: 'Deutsch', language: 'de' },
];

const transportStream = (caption: string, options?: BroadcastOptions): StreamToTry => ({
  ending: 'ts',
  source: (title) => broadcast(television({ title, caption }), options),
});

/** A channel whose picture is now of one kind and now of the other. */
const changingPicture = (
  ...kinds: readonly Omit<NonNullable<Encoding['picture']>, 'title'>[]
): StreamToTry => ({
  ending: 'ts',
  source: (title) =>
    broadcast(
      alternate(
        kinds.map((kind) =>
          recording({
            picture: { title, caption: kind.aspect ?? `${kind.height} lines`, isLive: true, ...kind },
            sounds: [{ ...AAC, beeps: true }],
          }),
        ),
      ),
    ),
});

const TWO_FIELDS = { caption: '1080i', codec: 'h264 interlaced', height: 1080, hasBar: true } as const;

const interlaced = (title: string, seconds?: number) =>
  recording({
    seconds,
    picture: { title, ...TWO_FIELDS, isLive: !seconds },
    sounds: [{ ...AAC, beeps: true }],
  });

/** As antennas bring it, and providers pass it on: browsers do not begin with its key pictures. */
const station = (title: string, isInterlaced = false, sound: SoundTrack = AAC) =>
  recording({
    picture: isInterlaced
      ? { title, ...TWO_FIELDS, codec: 'h264 interlaced, of a station', isLive: true }
      : { title, caption: 'Open groups', codec: 'h264 of a station', isLive: true },
    sounds: [{ ...sound, beeps: true }],
  });

const twoFieldsInPieces = (title: string, options: Partial<HlsStream>) =>
  hls({
    pictures: [{ recording: interlaced(title, options.seconds), height: 1080, bitsPerSecond: 8_000_000 }],
    ...options,
  });

const jumpingClock = (mishap: BroadcastOptions['mishap']): StreamToTry => ({
  ending: 'ts',
  source: (title) =>
    broadcast(
      recording({
        picture: { title, caption: 'After 8 seconds', codec: 'h264', isLive: true },
        sounds: [{ ...AAC, beeps: true }],
      }),
      { mishap },
    ),
});

const KEY = Buffer.from('evening+sun/2026');

const oneQuality = (title: string, caption: string) => ({
  pictures: [{ recording: television({ title, caption }), height: 360, bitsPerSecond: 400_000 }],
});

const threeQualities = (title: string, seconds?: number) =>
  hls({
    seconds,
    pictures: ([180, 360, 540] as const).map((height) => ({
      recording: recording({
        seconds,
        picture: { title, caption: `HLS, ${height}p`, height, codec: 'h264', isLive: !seconds },
      }),
      height,
      bitsPerSecond: height * 2000,
    })),
    sounds: LANGUAGES.map((language, track) => ({
      ...language,
      recording: recording({ seconds, sounds: [{ ...AAC, tone: TRACK_TONES[track] }] }),
    })),
    subtitles: LANGUAGES,
  });

const file = (
  ending: 'mp4' | 'mkv' | 'mp3' | 'wmv',
  encoding: (title: string) => Omit<Encoding, 'output'>,
  options?: FilmOptions,
): StreamToTry => ({
  ending,
  source: (title) =>
    film(
      mediaFile(() => encode({ ...encoding(title), output: `film.${ending}` })),
      options,
    ),
});

/** Films as large as real ones, which nobody reads as a whole for a place in their middle. */
const fillUpTo = (rate: string) => [
  ...['-crf', '-1', '-x264-params', 'nal-hrd=cbr:filler=1'],
  ...['-b:v', rate, '-minrate', rate, '-maxrate', rate, '-bufsize', rate],
];

/** It arrives a little faster than it plays. */
const steadyFilm = file(
  'mp4',
  (title) => ({
    seconds: FILM_SECONDS,
    picture: { title, caption: '5 Mbit/s', codec: 'h264' },
    sounds: [{ codec: 'aac' }],
    outputArguments: [...fillUpTo('5M'), '-movflags', '+faststart'],
  }),
  { bytesPerSecond: 1_000_000 },
);

const longMp4 = (sends: SentWhole): StreamToTry => ({
  ending: 'mp4',
  source: (title) => film(longFilm(title, 'Index in front', ['-movflags', '+faststart']), { sends }),
});

const filmOfAbsentServer = (seconds: number): StreamToTry => ({
  ...steadyFilm,
  source: (title) => goesAway(steadyFilm.source(title), seconds),
});

/** Channels that show, each by itself, what players meet. Their names are their titles. */
export const CHANNELS_TO_TRY = {
  'Transport stream': transportStream('H.264 and AAC'),
  'Transport stream at 10 Mbit/s': transportStream('H.264 and AAC', { bitsPerSecond: 10_000_000 }),
  'Two languages': {
    ending: 'ts',
    source: (title) =>
      broadcast(
        recording({
          picture: { title, caption: 'With DVB subtitles', codec: 'h264', isLive: true },
          sounds: [AAC, AAC],
          languages: ['ger', 'eng'],
        }),
      ),
  },
  'HEVC and AC-3': {
    ending: 'ts',
    source: (title) =>
      broadcast(
        recording({
          picture: { title, caption: 'Transport stream', codec: 'hevc', isLive: true },
          sounds: [{ codec: 'ac3' }],
        }),
      ),
  },
  'MPEG-2 interlaced': {
    ending: 'ts',
    source: (title) =>
      broadcast(
        recording({
          picture: { title, caption: '576i with MP2', codec: 'mpeg2', height: 576, isLive: true },
          sounds: [{ codec: 'mp2' }],
        }),
      ),
  },
  'Two fields a frame': { ending: 'ts', source: (title) => broadcast(interlaced(title)) },
  'Two fields a frame, from anywhere': {
    ending: 'ts',
    source: (title) => broadcast(interlaced(title), { beginsAnywhere: true }),
  },
  'Station with whole pictures': { ending: 'ts', source: (title) => broadcast(station(title)) },
  'Station with two fields a frame': { ending: 'ts', source: (title) => broadcast(station(title, true)) },
  'HLS of a station with whole pictures': {
    ending: 'm3u8',
    source: (title) =>
      hls({ pictures: [{ recording: station(title), height: 360, bitsPerSecond: 400_000 }] }),
  },
  'Station that loses packets': {
    ending: 'ts',
    source: (title) => broadcast(station(title, false, { codec: 'mp2' }), { losesEverySeconds: 7 }),
  },
  'Lost packets': transportStream('Three of them every 7 seconds', { losesEverySeconds: 7 }),
  'HLS of two fields a frame': {
    ending: 'm3u8',
    source: (title) => twoFieldsInPieces(title, {}),
  },
  'HLS of two fields a frame, with subtitles': {
    ending: 'm3u8',
    source: (title) => twoFieldsInPieces(title, { subtitles: LANGUAGES, piecesOfOneClock: 5 }),
  },
  'HLS of two fields a frame, with a key': {
    ending: 'm3u8',
    source: (title) => twoFieldsInPieces(title, { key: KEY }),
  },
  'HLS whose server is away for 6 seconds': {
    ending: 'm3u8',
    source: (title) => goesAway(hls(oneQuality(title, 'Away after 8 seconds')), 6),
  },
  'HLS of two fields whose server is away for 6 seconds': {
    ending: 'm3u8',
    source: (title) => goesAway(twoFieldsInPieces(title, {}), 6),
  },
  'Between 4:3 and 16:9': changingPicture(
    { codec: 'h264', height: 576, aspect: '4:3' },
    { codec: 'h264', height: 576, aspect: '16:9' },
  ),
  'MPEG-2 between 4:3 and 16:9': changingPicture(
    { codec: 'mpeg2', height: 576, aspect: '4:3' },
    { codec: 'mpeg2', height: 576, aspect: '16:9' },
  ),
  'Picture of two sizes': changingPicture(
    { codec: 'h264', height: 576, aspect: '4:3' },
    { codec: 'h264', height: 1080 },
  ),
  'HEVC of two sizes': changingPicture({ codec: 'hevc', height: 360 }, { codec: 'hevc', height: 540 }),
  'HLS in three qualities': { ending: 'm3u8', source: (title) => threeQualities(title) },
  'HLS with a key': {
    ending: 'm3u8',
    source: (title) => hls({ ...oneQuality(title, 'AES-128'), key: KEY }),
  },
  'HLS for one viewer': { ending: 'm3u8', source: (title) => withOneSeat(usualChannel(title, 'pieces')) },
  'HLS behind a redirect': {
    ending: 'm3u8',
    source: (title) => behindRedirect(hls(oneQuality(title, 'Pieces with sound'))),
  },
  'Radio as transport stream': {
    ending: 'ts',
    source: () => broadcast(recording({ sounds: [AAC] })),
  },
  'Radio as MP3': { ending: 'mp3', source: mp3Radio },
  'Clock that jumps back': jumpingClock('clock jumps back'),
  'Clock that jumps forward': jumpingClock('clock jumps forward'),
  'Stream that stalls': transportStream('After 8 seconds, for 7 seconds', { mishap: 'stalls' }),
  'Stream that falls silent': transportStream('After 8 seconds', { mishap: 'falls silent' }),
  'Stream that breaks off': transportStream('After 8 seconds', { mishap: 'breaks off' }),
  'Stream cut every 4 seconds': transportStream('H.264 and AAC', {
    mishap: 'breaks off',
    mishapSeconds: 4,
  }),
  'HEVC cut every 4 seconds': {
    ending: 'ts',
    source: (title) =>
      broadcast(recording({ picture: { title, codec: 'hevc', isLive: true }, sounds: [{ codec: 'ac3' }] }), {
        mishap: 'breaks off',
        mishapSeconds: 4,
      }),
  },
  'Stream that ends': transportStream('After 8 seconds', { mishap: 'ends' }),
  'Notice before a channel': {
    ending: 'ts',
    source: (title) => withNotice(usualChannel(title, 'stream')),
  },
  'Notice before a channel in pieces': {
    ending: 'm3u8',
    source: (title) => withNotice(usualChannel(title, 'pieces')),
  },
  'Encrypted channel': transportStream('Nobody sees this', { isEncrypted: true }),
  'Notice in place of a channel': { ending: 'ts', source: (title) => notice(title, 'stream') },
  'Notice in place of a channel in pieces': { ending: 'm3u8', source: (title) => notice(title, 'pieces') },
  'Refused with 403': { ending: 'ts', source: () => refusal },
  Garbage: { ending: 'ts', source: () => garbage },
  'Web page': { ending: 'ts', source: () => webPage },
  'Playlist in disguise': {
    ending: '',
    source: (title) => hls({ ...oneQuality(title, 'HLS sent as plain bytes'), isDisguised: true }),
  },
  'Playlist of empty pieces': { ending: 'm3u8', source: () => emptyPieces },
  'Playlist that leads to itself': { ending: 'm3u8', source: () => playlistOfItself },
  'Playlist of endless pieces': {
    ending: 'm3u8',
    source: (title) => withEndlessPieces(hls(oneQuality(title, 'Pieces that never end'))),
  },
  'Stream without key pictures': {
    ending: 'ts',
    source: (title) =>
      broadcast(
        recording({
          picture: { title, codec: 'h264', isLive: true },
          sounds: [AAC],
          hasNoKeyPictures: true,
        }),
      ),
  },
  'Playlist of other schemes': { ending: 'm3u8', source: () => playlistOfOtherSchemes },
  'Redirect to another scheme': { ending: 'ts', source: () => redirectToOtherScheme },
} as const satisfies Record<string, StreamToTry>;

/** The same for films. */
export const FILMS_TO_TRY = {
  MP4: file('mp4', (title) => ({
    seconds: 300,
    picture: { title, caption: 'H.264 and AAC', codec: 'h264' },
    sounds: [{ codec: 'aac' }],
  })),
  'MP4 with its index at the end': file('mp4', (title) => ({
    seconds: FILM_SECONDS,
    picture: { title, caption: '5 Mbit/s', codec: 'h264' },
    sounds: [{ codec: 'aac' }],
    outputArguments: fillUpTo('5M'),
  })),
  'MP4 of 20 GB with its index at the end': { ending: 'mp4', source: largeFilm },
  'Long MP4 without ranges': longMp4('the whole'),
  'Long MP4 without a length': longMp4('the whole without a length'),
  'Film of two fields a frame': file('mkv', (title) => ({
    seconds: 60,
    picture: { title, ...TWO_FIELDS },
    sounds: [{ codec: 'aac', beeps: true }],
  })),
  'Recording of two fields a frame': {
    ending: 'ts',
    // It begins between two key pictures.
    source: (title) =>
      archive(interlaced(title), { startMs: 0, seconds: FILM_SECONDS }, { cutBytes: 50_000 }),
  },
  'Film of a station': file('mkv', (title) => ({
    seconds: 60,
    picture: { title, caption: 'Open groups', codec: 'h264 of a station' },
    sounds: [{ codec: 'aac' }],
  })),
  'Recording of a station': {
    ending: 'ts',
    source: (title) => archive(station(title), { startMs: 0, seconds: FILM_SECONDS }, { cutBytes: 50_000 }),
  },
  'Recording of a station with two fields a frame': {
    ending: 'ts',
    source: (title) =>
      archive(station(title, true), { startMs: 0, seconds: FILM_SECONDS }, { cutBytes: 50_000 }),
  },
  'HLS film of two fields a frame': {
    ending: 'm3u8',
    source: (title) => twoFieldsInPieces(title, { seconds: 60, subtitles: LANGUAGES, piecesOfOneClock: 4 }),
  },
  'Slow recording of two fields a frame': {
    ending: 'ts',
    source: (title) =>
      archive(interlaced(title), { startMs: 0, seconds: FILM_SECONDS }, { cutBytes: 50_000, isSlow: true }),
  },
  'MP4 of 8 seconds': file('mp4', (title) => ({
    seconds: 8,
    picture: { title, codec: 'h264' },
    sounds: [{ codec: 'aac' }],
  })),
  'H.264 with AC-3': file('mkv', (title) => ({
    seconds: FILM_SECONDS,
    picture: { title, caption: 'Matroska', codec: 'h264' },
    sounds: [{ codec: 'ac3', channels: 6 }],
  })),
  'H.264 with AC-3 at 5 Mbit/s': file('mkv', (title) => ({
    seconds: FILM_SECONDS,
    picture: { title, caption: 'Matroska', codec: 'h264' },
    sounds: [{ codec: 'ac3', channels: 6 }],
    outputArguments: fillUpTo('5M'),
  })),
  'H.264 with DTS and TrueHD': file('mkv', (title) => ({
    seconds: 30,
    picture: { title, caption: 'Matroska', codec: 'h264' },
    sounds: [{ codec: 'dts' }, { codec: 'truehd' }],
  })),
  'Matroska with everything': {
    ending: 'mkv',
    source: (title) => film(mediaFile(() => filmWithTracks(title, EVERYTHING))),
  },
  'Matroska in two languages': {
    ending: 'mkv',
    source: (title) => film(mediaFile(() => filmWithTracks(title, MATROSKA_IN_TWO_LANGUAGES))),
  },
  'MP4 in two languages': {
    ending: 'mp4',
    source: (title) => film(mediaFile(() => filmWithTracks(title, MP4_IN_TWO_LANGUAGES))),
  },
  'HEVC 1080p': file('mkv', (title) => ({
    seconds: 30,
    picture: { title, caption: 'Matroska', codec: 'hevc', height: 1080 },
    sounds: [{ codec: 'aac' }],
  })),
  'MP4 in 1080p': file('mp4', (title) => ({
    seconds: 30,
    picture: { title, codec: 'h264', height: 1080 },
    sounds: [{ codec: 'aac' }],
  })),
  'HEVC of 8 seconds': file('mkv', (title) => ({
    seconds: 8,
    picture: { title, codec: 'hevc' },
    sounds: [{ codec: 'ac3' }],
  })),
  'WMV of odd size': file('wmv', (title) => ({
    seconds: 30,
    picture: { title, caption: 'MPEG-4 and WMA', codec: 'msmpeg4' },
    sounds: [{ codec: 'wma' }],
    outputArguments: ['-s', '639x359'],
  })),
  'HLS film': { ending: 'm3u8', source: (title) => threeQualities(title, FILM_SECONDS) },
  'HLS film with a lost piece': {
    ending: 'm3u8',
    source: (title) => without(/\/5\.ts$/, threeQualities(title, FILM_SECONDS)),
  },
  'HLS film in HEVC': {
    ending: 'm3u8',
    source: (title) =>
      hlsInMp4(FILM_SECONDS, 'hvc1.1.6.L63.90,ac-3', {
        picture: { title, caption: 'Pieces of MP4', codec: 'hevc' },
        sounds: [{ codec: 'ac3' }],
      }),
  },
  'HLS film that begins with sound': { ending: 'm3u8', source: soundFirst },
  'DASH film': { ending: 'mpd', source: dashFilm },
  'Smooth Streaming film': { ending: 'ism/manifest', source: () => smoothStreaming },
  'Audio book': file('mp3', () => ({ seconds: FILM_SECONDS, sounds: [{ codec: 'mp3' }] })),
  'Film that breaks off': file(
    'mp4',
    (title) => ({
      seconds: 30,
      picture: { title, caption: 'About half way', codec: 'h264' },
      sounds: [{ codec: 'aac' }],
    }),
    { breaksOff: true },
  ),
  'HEVC film that breaks off': file(
    'mkv',
    (title) => ({
      seconds: 30,
      picture: { title, caption: 'About half way', codec: 'hevc' },
      sounds: [{ codec: 'ac3' }],
    }),
    { breaksOff: true },
  ),
  'Film whose connection dies': { ...steadyFilm, source: (title) => fallsSilent(steadyFilm.source(title)) },
  'Server away for 10 seconds': filmOfAbsentServer(10),
  'Server away for 40 seconds': filmOfAbsentServer(40),
} as const satisfies Record<string, StreamToTry>;

export type StreamName = keyof typeof CHANNELS_TO_TRY | keyof typeof FILMS_TO_TRY;

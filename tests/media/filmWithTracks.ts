import { encode, PICTURE_INPUTS, type SoundTrack } from './encode';
import { formatClock } from './formatClock';
import type { Recipe } from './mediaFile';
import { type PictureCue, SUBTITLE_PAPER, writePictureSubtitles } from './pictureSubtitles';

const SECONDS = 120;
const CUE_SECONDS = 5;
const SCREEN = { width: 640, height: 360 };

const starts = Array.from({ length: SECONDS / CUE_SECONDS }, (_, index) => index * CUE_SECONDS);

const INPUTS = {
  'text.srt': srt,
  'styled.ass': ass,
  'dvb.sup': () => filmSubtitles('dvb'),
  'pgs.sup': () => filmSubtitles('pgs'),
};

interface Names {
  language: string;
  title: string;
}

interface Tracks {
  codec: 'h264' | 'hevc';
  caption: string;
  sounds: readonly (SoundTrack & Names)[];
  /** Of the sound that the film marks as the one to start with. */
  firstSound: number;
  subtitles: readonly (Names & { file: keyof typeof INPUTS; encoder: string })[];
  output: 'film.mkv' | 'film.mp4';
}

const TEXTS = [
  { file: 'text.srt', encoder: 'srt', language: 'eng', title: 'English' },
  { file: 'styled.ass', encoder: 'ass', language: 'ger', title: 'Deutsch' },
] as const;

const ENGLISH = { codec: 'aac', language: 'eng', title: 'English' } as const;
const GERMAN = { codec: 'aac', language: 'ger', title: 'Deutsch' } as const;

export const EVERYTHING: Tracks = {
  codec: 'hevc',
  caption: 'HEVC, AC-3, three audio and four subtitle tracks',
  sounds: [
    { codec: 'ac3', channels: 6, language: 'eng', title: 'Surround' },
    { codec: 'eac3', channels: 2, language: 'ger', title: 'Deutsch' },
    { codec: 'aac', channels: 2, language: 'eng', title: 'Commentary' },
  ],
  firstSound: 1,
  subtitles: [
    ...TEXTS,
    { file: 'dvb.sup', encoder: 'dvbsub', language: 'fre', title: 'DVB' },
    { file: 'pgs.sup', encoder: 'copy', language: 'spa', title: 'PGS' },
  ],
  output: 'film.mkv',
};

/** The second one is of a codec that browsers lack. */
export const MATROSKA_IN_TWO_LANGUAGES: Tracks = {
  codec: 'h264',
  caption: 'Matroska',
  sounds: [ENGLISH, { ...GERMAN, codec: 'ac3' }],
  firstSound: 0,
  subtitles: [...TEXTS, { file: 'pgs.sup', encoder: 'copy', language: 'spa', title: 'PGS' }],
  output: 'film.mkv',
};

/** Its index stands at the end. */
export const MP4_IN_TWO_LANGUAGES: Tracks = {
  codec: 'h264',
  caption: 'MP4',
  sounds: [ENGLISH, GERMAN],
  firstSound: 0,
  subtitles: TEXTS.map((text) => ({ ...text, encoder: 'mov_text' })),
  output: 'film.mp4',
};

const CHAPTERS = ['The Harbour', 'The Crossing', 'The Island'];

function srt(): string {
  return starts
    .map((from, index) => {
      const [start, end] = [from, from + CUE_SECONDS].map((second) => `00:0${formatClock(second)},000`);
      return `${index + 1}\n${start} --> ${end}\nEnglish subtitle ${formatClock(from)}\n\n`;
    })
    .join('');
}

function ass(): string {
  const lines = starts.map((from) => {
    const [start, end] = [from, from + CUE_SECONDS].map((second) => `0:0${formatClock(second)}.00`);
    return `Dialogue: 0,${start},${end},Default,,0,0,0,,{\\i1}Deutscher Untertitel{\\i0} ${formatClock(from)}`;
  });
  return `[Script Info]
ScriptType: v4.00+
PlayResX: ${SCREEN.width}
PlayResY: ${SCREEN.height}

[V4+ Styles]
Format: Name, Fontname, Fontsize, PrimaryColour, Alignment, MarginV
Style: Default,Sans,24,&H00FFFFFF,2,16

[Events]
Format: Layer, Start, End, Style, Name, MarginL, MarginR, MarginV, Effect, Text
${lines.join('\n')}
`;
}

/** Pictures for two minutes, a new one every five seconds. */
export function filmSubtitles(kind: keyof typeof SUBTITLE_PAPER): Buffer {
  // The encoder shows the last DVB subtitle once more, for as long again.
  const cues = starts.slice(0, kind === 'dvb' ? -1 : undefined).map(
    (from): PictureCue => ({
      from,
      to: from + CUE_SECONDS,
      text: `${kind.toUpperCase()} ${formatClock(from)}`,
    }),
  );
  return writePictureSubtitles(cues, SCREEN, SUBTITLE_PAPER[kind]);
}

function chapters(): string {
  const seconds = SECONDS / CHAPTERS.length;
  const entries = CHAPTERS.map(
    (title, index) =>
      `[CHAPTER]\nTIMEBASE=1/1\nSTART=${index * seconds}\nEND=${(index + 1) * seconds}\ntitle=${title}\n`,
  );
  return `;FFMETADATA1\n${entries.join('')}`;
}

/** A film of two minutes with named tracks and chapters. */
export function filmWithTracks(title: string, tracks: Tracks): Recipe {
  const { codec, caption, sounds, firstSound, subtitles, output } = tracks;
  const firstSubtitle = PICTURE_INPUTS + sounds.length;
  const nameTracks = (kind: 'a' | 's', names: readonly Names[]) =>
    names.flatMap(({ language, title: name }, track) => [
      ...[`-metadata:s:${kind}:${track}`, `language=${language}`],
      ...[`-metadata:s:${kind}:${track}`, `title=${name}`],
    ]);
  return encode({
    seconds: SECONDS,
    picture: { title, codec, caption },
    sounds,
    inputs: {
      ...Object.fromEntries(subtitles.map(({ file }) => [file, INPUTS[file]()])),
      'chapters.txt': chapters(),
    },
    inputArguments: [
      // Without it the DVB encoder is told of no end, and the file would last for weeks.
      ...subtitles.flatMap(({ file, encoder }) => [
        ...(encoder === 'dvbsub' ? ['-fix_sub_duration'] : []),
        ...['-i', file],
      ]),
      ...['-i', 'chapters.txt'],
    ],
    outputArguments: [
      ...sounds.flatMap((_, track) => [`-disposition:a:${track}`, track === firstSound ? 'default' : '0']),
      ...subtitles.flatMap(({ encoder }, track) => [
        ...['-map', `${firstSubtitle + track}`, `-c:s:${track}`, encoder, `-disposition:s:${track}`, '0'],
      ]),
      ...[...nameTracks('a', sounds), ...nameTracks('s', subtitles)],
      ...['-map_metadata', `${firstSubtitle + subtitles.length}`],
    ],
    output,
  });
}

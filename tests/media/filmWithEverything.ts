import { encode, PICTURE_INPUTS } from './encode';
import { formatClock } from './formatClock';
import type { Recipe } from './mediaFile';
import { type PictureCue, SUBTITLE_PAPER, writePictureSubtitles } from './pictureSubtitles';

const SECONDS = 120;
const CUE_SECONDS = 5;
const SCREEN = { width: 640, height: 360 };

const starts = Array.from({ length: SECONDS / CUE_SECONDS }, (_, index) => index * CUE_SECONDS);

const SOUNDS = [
  { codec: 'ac3', channels: 6, language: 'eng', title: 'Surround' },
  { codec: 'eac3', channels: 2, language: 'ger', title: 'Deutsch' },
  { codec: 'aac', channels: 2, language: 'eng', title: 'Commentary' },
] as const;

const SUBTITLES = [
  { file: 'text.srt', encoder: 'srt', language: 'eng', title: 'English' },
  { file: 'styled.ass', encoder: 'ass', language: 'ger', title: 'Deutsch' },
  { file: 'dvb.sup', encoder: 'dvbsub', language: 'fre', title: 'DVB' },
  { file: 'pgs.sup', encoder: 'copy', language: 'spa', title: 'PGS' },
] as const;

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

function pictures(kind: keyof typeof SUBTITLE_PAPER): Buffer {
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

/** Matroska with HEVC, three audio tracks of which the second is the default, four kinds of subtitles and chapters. */
export function filmWithEverything(title: string): Recipe {
  const firstSubtitle = PICTURE_INPUTS + SOUNDS.length;
  return encode({
    seconds: SECONDS,
    picture: { title, codec: 'hevc', caption: 'HEVC, AC-3, three audio and four subtitle tracks' },
    sounds: SOUNDS,
    inputs: {
      'text.srt': srt(),
      'styled.ass': ass(),
      'dvb.sup': pictures('dvb'),
      'pgs.sup': pictures('pgs'),
      'chapters.txt': chapters(),
    },
    inputArguments: [
      // Without it the DVB encoder is told of no end, and the file would last for weeks.
      ...SUBTITLES.flatMap(({ file, encoder }) => [
        ...(encoder === 'dvbsub' ? ['-fix_sub_duration'] : []),
        ...['-i', file],
      ]),
      ...['-i', 'chapters.txt'],
    ],
    outputArguments: [
      ...SOUNDS.flatMap(({ language, title: name }, track) => [
        ...[`-metadata:s:a:${track}`, `language=${language}`, `-metadata:s:a:${track}`, `title=${name}`],
        ...[`-disposition:a:${track}`, track === 1 ? 'default' : '0'],
      ]),
      ...SUBTITLES.flatMap(({ encoder, language, title: name }, track) => [
        ...['-map', `${firstSubtitle + track}`, `-c:s:${track}`, encoder, `-disposition:s:${track}`, '0'],
        ...[`-metadata:s:s:${track}`, `language=${language}`, `-metadata:s:s:${track}`, `title=${name}`],
      ]),
      ...['-map_metadata', `${firstSubtitle + SUBTITLES.length}`],
    ],
    output: 'film.mkv',
  });
}

import type { Cue } from '../../src/native/playerKit/ConvertedItem';

const TIMES = /^([\d:.]+) --> ([\d:.]+)/;

/** The texts in WebVTT, by its own clock. */
export const readCues = (text: string): Cue[] => text.split(/\n\n+/).flatMap(readCue);

function readCue(block: string): Cue[] {
  const lines = block.trim().split('\n');
  const at = lines.findIndex((line) => TIMES.test(line));
  const [, start = '', end = ''] = TIMES.exec(lines[at] ?? '') ?? [];
  const text = lines.slice(at + 1).join('\n');
  return at < 0 || text === '' ? [] : [{ start: readSeconds(start), end: readSeconds(end), text }];
}

/** Of "1:02:03.5". */
export const readSeconds = (time: string): number =>
  time.split(':').reduce((sum, part) => sum * 60 + Number(part), 0);

import type { Cue } from '../../../src/native/playerKit/ConvertedItem';

const TIMES = /^([\d:.]+) --> ([\d:.]+)/;

/** Finds the texts in WebVTT that arrives in pieces. */
export class CueReader {
  readonly #decoder = new TextDecoder();
  #rest = '';

  push(piece: Uint8Array): Cue[] {
    const text = this.#rest + this.#decoder.decode(piece, { stream: true });
    const blocks = text.split(/\n\n+/);
    // The converter writes each text at once, but the empty line behind it only with the next, minutes later.
    this.#rest = text.endsWith('\n') ? '' : (blocks.pop() ?? '');
    return blocks.flatMap(readCue);
  }
}

export const readCues = (text: string): Cue[] => text.split(/\n\n+/).flatMap(readCue);

function readCue(block: string): Cue[] {
  const lines = block.trim().split('\n');
  const at = lines.findIndex((line) => TIMES.test(line));
  const [, start = '', end = ''] = TIMES.exec(lines[at] ?? '') ?? [];
  const text = lines.slice(at + 1).join('\n');
  return at < 0 || text === '' ? [] : [{ start: readTime(start), end: readTime(end), text }];
}

export const readTime = (time: string) => time.split(':').reduce((sum, part) => sum * 60 + Number(part), 0);

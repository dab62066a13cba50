import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import { extname } from 'node:path';
import type { StreamSource } from './StreamSource';
import { sendRange } from './sendRange';

const TYPES: Record<string, string> = {
  '.mp4': 'video/mp4',
  '.mkv': 'video/x-matroska',
  '.mp3': 'audio/mpeg',
};

export interface FilmOptions {
  /** Half way. */
  breaksOff?: boolean;
  bytesPerSecond?: number;
}

/** A file that can be sought in. */
export function film(
  file: () => Promise<string>,
  { breaksOff, bytesPerSecond }: FilmOptions = {},
): StreamSource {
  return {
    prepare: file,
    async answer(exchange) {
      const path = await file();
      const { size } = await stat(path);
      await sendRange(exchange, {
        type: TYPES[extname(path)] ?? 'application/octet-stream',
        bytes: size,
        read: (start, end) => createReadStream(path, { start, end: end - 1 }),
        breaksAt: breaksOff ? size >> 1 : undefined,
        bytesPerSecond,
      });
    },
  };
}

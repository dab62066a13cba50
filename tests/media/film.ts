import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import { extname } from 'node:path';
import type { StreamSource } from './StreamSource';
import { type Content, sendRange } from './sendRange';
import { type SentWhole, sendWhole } from './sendWhole';

const TYPES: Record<string, string> = {
  '.mp4': 'video/mp4',
  '.mkv': 'video/x-matroska',
  '.mp3': 'audio/mpeg',
};

export interface FilmOptions {
  /** Half way. */
  breaksOff?: boolean;
  bytesPerSecond?: number;
  sends?: SentWhole;
}

/** A file that can be sought in, unless its server is worse. */
export function film(
  file: () => Promise<string>,
  { breaksOff, bytesPerSecond, sends }: FilmOptions = {},
): StreamSource {
  return {
    prepare: file,
    async answer(exchange) {
      const path = await file();
      const { size } = await stat(path);
      const content: Content = {
        type: TYPES[extname(path)] ?? 'application/octet-stream',
        bytes: size,
        namesLength: true,
        read: (start, end) => createReadStream(path, { start, end: end - 1 }),
        breaksAt: breaksOff ? size >> 1 : undefined,
        bytesPerSecond,
      };
      await (sends ? sendWhole(exchange, content, sends) : sendRange(exchange, content));
    },
  };
}

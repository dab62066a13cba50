import { ReadableStream } from 'node:stream/web';
import type { Input } from 'mediabunny';

export interface ReadableFile {
  size: number;
  read(start: number, end: number): Promise<Buffer>;
  /** Worth it for whoever reads all of it in small pieces. */
  isReadAhead?: boolean;
}

/** The library is large, and most channels do without it. */
export async function loadMediabunny() {
  const library = await import('mediabunny');
  library.Logging.level = library.LogLevel.Silent;
  return library;
}

/** A transport stream that is read from one end to the other: in a file, the library would look here and there. */
export async function openTransport(pieces: AsyncIterable<Buffer>): Promise<Input> {
  const { Input, MPEG_TS, ReadableStreamSource } = await loadMediabunny();
  // `Readable.toWeb` throws where nobody can catch it when the stream is given up while its next piece is ready.
  const stream = ReadableStream.from(pieces) as globalThis.ReadableStream<Uint8Array>;
  return new Input({
    formats: [MPEG_TS],
    source: new ReadableStreamSource(stream, { handleUnhandledError: () => {} }),
  });
}

/** Films and songs. */
export async function openFile(file: ReadableFile): Promise<Input> {
  const { ADTS, CustomSource, FLAC, Input, MATROSKA, MP3, MP4, OGG, QTFF, WAVE, WEBM } =
    await loadMediabunny();
  return new Input({
    formats: [MP4, QTFF, WEBM, MATROSKA, MP3, ADTS, OGG, FLAC, WAVE],
    source: new CustomSource({
      getSize: () => file.size,
      read: (start, end) => file.read(start, end),
      prefetchProfile: file.isReadAhead ? 'fileSystem' : 'none',
      // A read ahead of need that fails: whoever needs the bytes learns of it.
      handleUnhandledError: () => {},
    }),
  });
}

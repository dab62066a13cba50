import type { Input, InputFormat } from 'mediabunny';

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

/** Films and songs; transport streams only when they are asked for. */
export async function openFile(file: ReadableFile, formats?: InputFormat[]): Promise<Input> {
  const { ADTS, CustomSource, FLAC, Input, MATROSKA, MP3, MP4, OGG, QTFF, WAVE, WEBM } =
    await loadMediabunny();
  return new Input({
    formats: formats ?? [MP4, QTFF, WEBM, MATROSKA, MP3, ADTS, OGG, FLAC, WAVE],
    source: new CustomSource({
      getSize: () => file.size,
      read: (start, end) => file.read(start, end),
      prefetchProfile: file.isReadAhead ? 'fileSystem' : 'none',
      // A read ahead of need that fails: whoever needs the bytes learns of it.
      handleUnhandledError: () => {},
    }),
  });
}

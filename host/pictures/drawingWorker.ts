import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { initWasm, Resvg } from '@resvg/resvg-wasm';
import { serveFromThread } from '../calls/serveFromThread';

/** More than a logo or poster takes on the largest screen. */
const LONGER_SIDE = 512;

/** For letters that are not drawn as shapes. Most of them are bold, so all but the Latin ones come half bold. */
const LETTERS = ['latin-400', 'latin-700', 'latin-ext-600', 'greek-600', 'cyrillic-600'];
const TYPEFACE = 'Commissioner';
/** In place of these there would be boxes. */
const OTHER_LETTERS =
  /[^\p{Script=Latin}\p{Script=Greek}\p{Script=Cyrillic}\p{Script=Common}\p{Script=Inherited}]/gu;

export interface Drawer {
  /** The drawing as a PNG. After a failure its thread is good for nothing more. */
  draw(drawing: Uint8Array): Promise<Uint8Array>;
  close(): void;
}

const readPackageFile = (name: string) => readFileSync(createRequire(import.meta.url).resolve(name));

serveFromThread(async (): Promise<Drawer> => {
  await initWasm(readPackageFile('@resvg/resvg-wasm/index_bg.wasm'));
  const font = {
    fontBuffers: LETTERS.map((name) =>
      readPackageFile(`@fontsource/commissioner/files/commissioner-${name}-normal.woff2`),
    ),
    defaultFontFamily: TYPEFACE,
    serifFamily: TYPEFACE,
    sansSerifFamily: TYPEFACE,
  };
  return {
    async draw(bytes) {
      const drawing = readText(bytes).replace(/>[^<]+/g, (text) => text.replace(OTHER_LETTERS, ''));
      const unsized = new Resvg(drawing);
      const mode = unsized.width > unsized.height ? 'width' : 'height';
      unsized.free();
      const sized = new Resvg(drawing, { font, fitTo: { mode, value: LONGER_SIDE } });
      const image = sized.render();
      const png = image.asPng();
      image.free();
      sized.free();
      return png;
    },
    close() {},
  };
});

function readText(bytes: Uint8Array): string {
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch {
    const start = String.fromCharCode(...bytes.subarray(0, 200));
    const [, declared = 'windows-1252'] = /^<\?xml[^>]*\sencoding\s*=\s*["']([\w-]+)/.exec(start) ?? [];
    const marked = { '\xFF\xFE': 'utf-16le', '\xFE\xFF': 'utf-16be' }[start.slice(0, 2)];
    return new TextDecoder(marked ?? declared).decode(bytes);
  }
}

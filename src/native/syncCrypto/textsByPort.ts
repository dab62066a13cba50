import { clock } from '../clock';

/** One, or several by name. */
export type Texts = string | Record<string, string>;

const PIECE_LENGTH = 65_536;
const ALONE = '';

/** Texts may have megabytes: in one message, these would hold up keys and drawing. */
export async function sendTexts(port: MessagePort, texts: Texts): Promise<void> {
  for (const [name, text] of Object.entries(typeof texts === 'string' ? { [ALONE]: texts } : texts)) {
    let start = 0;
    do {
      await clock.yieldToUi();
      port.postMessage([name, text.slice(start, start + PIECE_LENGTH)]);
      start += PIECE_LENGTH;
    } while (start < text.length);
  }
  port.postMessage(null);
}

export function receiveTexts(port: MessagePort): Promise<Texts> {
  const texts: Record<string, string> = {};
  return new Promise((resolve) => {
    port.onmessage = ({ data }: MessageEvent<[name: string, piece: string] | null>) => {
      if (!data) return resolve(texts[ALONE] ?? texts);
      const [name, piece] = data;
      texts[name] = (texts[name] ?? '') + piece;
    };
  });
}

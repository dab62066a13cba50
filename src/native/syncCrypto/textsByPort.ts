import { clock } from '../clock';

/** One, or several by name. */
export type Texts = string | Record<string, string>;

/** Also one that comes in pieces, and that this side never needs whole. */
export type TextsToSend = Texts | Iterable<string>;

const PIECE_LENGTH = 65_536;
const ALONE = '';

function* cut(text: string): Generator<string> {
  let start = 0;
  do {
    yield text.slice(start, start + PIECE_LENGTH);
    start += PIECE_LENGTH;
  } while (start < text.length);
}

const isAlone = (texts: TextsToSend): texts is Iterable<string> =>
  typeof texts === 'string' || Symbol.iterator in texts;

/** Texts may have megabytes: in one message, these would hold up keys and drawing. */
export async function sendTexts(port: MessagePort, texts: TextsToSend): Promise<void> {
  for (const [name, text] of Object.entries(isAlone(texts) ? { [ALONE]: texts } : texts)) {
    for (const piece of typeof text === 'string' ? cut(text) : text) {
      await clock.yieldToUi();
      port.postMessage([name, piece]);
    }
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

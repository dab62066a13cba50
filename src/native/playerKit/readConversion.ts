import type { ConversionWish, Cue } from './ConvertedItem';
import { conversionAddress } from './conversionAddress';
import { type ConversionPart, PartReader } from './conversionParts';

/** What comes of a conversion beside the pictures and sounds. */
export interface ConversionNews {
  cue(cue: Cue): void;
  /** Of a live stream: the first picture takes longer than on a computer that makes them in time. */
  late(): void;
}

/** What the converter makes of an opened source. Throws when it breaks off. Whoever stops reading ends the converter. */
export async function* readConversion(
  id: string,
  wish: ConversionWish,
  signal: AbortSignal,
): AsyncGenerator<ConversionPart, void> {
  const reply = await fetch(conversionAddress(id, wish), { signal });
  const pieces = reply.body?.getReader();
  if (!reply.ok || !pieces) throw new Error('The converter does not answer');
  const reader = new PartReader();
  try {
    for (let next = await pieces.read(); !next.done; next = await pieces.read()) {
      for (const part of reader.push(next.value)) {
        if (part.kind === 'end') return;
        yield part;
      }
    }
    throw new Error('The conversion has broken off');
  } finally {
    void pieces.cancel().catch(() => {});
  }
}

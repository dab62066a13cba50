import { startTestServer } from '../../host/http/startTestServer';
import { createConverter } from '../../host/media/convert/createConverter';
import type { GraphicsHardware } from '../../host/media/convert/GraphicsHardware';
import type { ConversionWish, Cue } from '../../src/native/playerKit/ConvertedItem';
import { conversionAddress } from '../../src/native/playerKit/conversionAddress';
import { type ConversionPart, PartReader } from '../../src/native/playerKit/conversionParts';
import { startTestRelay } from './startTestRelay';

const WISH: ConversionWish = { from: 0, soundDelay: 0, usesGraphicsHardware: false, enlarges: false };

/** A converter for the running test, over a relay and a provider. */
export async function startTestConverter(hardware?: GraphicsHardware) {
  const stage = await startTestRelay();
  const converter = createConverter(stage.relay, undefined, hardware);
  const origin = await startTestServer((request, response) => void converter.answer(request, response));

  async function* convert(id: string, wish: Partial<ConversionWish> = {}): AsyncGenerator<ConversionPart> {
    const reader = new PartReader();
    const reply = await fetch(origin + conversionAddress(id, { ...WISH, ...wish }));
    for await (const piece of reply.body!) yield* reader.push(piece as Uint8Array<ArrayBuffer>);
  }

  return {
    ...stage,
    convert,
    /** Everything, once the conversion has ended. */
    async convertAll(id: string, wish?: Partial<ConversionWish>) {
      const media: Uint8Array[] = [];
      const cues: Cue[] = [];
      let isWhole = false;
      for await (const part of convert(id, wish)) {
        if (part.kind === 'media') media.push(part.bytes);
        else if (part.kind === 'cue') cues.push(part.cue);
        else isWhole = part.kind === 'end';
      }
      return { media: Buffer.concat(media), cues, isWhole };
    },
  };
}

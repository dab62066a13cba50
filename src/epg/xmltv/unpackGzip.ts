import { gunzip } from '../../native/gunzip';

type Bytes = Uint8Array<ArrayBuffer>;

/** Publishers pack their guides, and servers send them as they send any other file. */
const isPacked = (bytes: Uint8Array) => bytes[0] === 0x1f && bytes[1] === 0x8b;

function joinBytes(a: Uint8Array, b: Uint8Array): Bytes {
  const joined = new Uint8Array(a.length + b.length);
  joined.set(a);
  joined.set(b, a.length);
  return joined;
}

/** Since version 22, Node.js gives no words for what it cannot unpack. */
function withWords(error: unknown): unknown {
  const isDamage = /^Z_/.test(String((error as { code?: unknown }).code));
  return isDamage ? new Error('The packed XMLTV is damaged or incomplete', { cause: error }) : error;
}

/** Gives the body as it is, or what is packed in it. Nothing is read ahead of the reader. */
export function unpackGzip(
  body: ReadableStream<Uint8Array>,
  onPacked?: () => void,
): ReadableStream<Uint8Array> {
  const source = body.getReader();
  let reader: ReadableStreamDefaultReader<Uint8Array> | undefined;

  async function open(): Promise<ReadableStreamDefaultReader<Uint8Array>> {
    let start = new Uint8Array();
    while (start.length < 2) {
      const { done, value } = await source.read();
      if (done) break;
      start = joinBytes(start, value);
    }
    const whole = new ReadableStream<Bytes>(
      {
        async pull(controller) {
          if (start.length > 0) {
            controller.enqueue(start);
            start = new Uint8Array();
            return;
          }
          const { done, value } = await source.read();
          if (done) controller.close();
          else controller.enqueue(value as Bytes);
        },
      },
      { highWaterMark: 0 },
    );
    if (!isPacked(start)) return whole.getReader();
    onPacked?.();
    return whole.pipeThrough(gunzip()).getReader();
  }

  return new ReadableStream<Uint8Array>(
    {
      async pull(controller) {
        reader ??= await open();
        const { done, value } = await reader.read().catch((error) => Promise.reject(withWords(error)));
        if (done) controller.close();
        else controller.enqueue(value);
      },
      cancel: (reason) => source.cancel(reason),
    },
    { highWaterMark: 0 },
  );
}

import { setFlagsFromString } from 'node:v8';
import { Worker } from 'node:worker_threads';
import { ThreadObject } from '../calls/ThreadObject';
import { inCallOrder } from '../inCallOrder';
import type { Drawer } from './drawingWorker';
import drawingWorker from './drawingWorker.ts?thread';

/** A logo takes some 10 ms. */
const LONGEST_MS = 2_000;
const MOST_MEMORY = 256 * 1024 * 1024;
const MEMORY_PAGE = 64 * 1024;

/** What a drawing has taken of the memory comes back only with the end of its thread. */
const IDLE_MS = 10_000;

/**
 * Turns the drawings of others into PNGs, one after the other, in a thread of their own: a few lines of one can ask for
 * work that never ends. Gives null for one that fails, or takes too much time or memory, and throws when whoever asked
 * has gone before its turn.
 */
export function createDrawer(): (drawing: Uint8Array, gone: AbortSignal) => Promise<Buffer | null> {
  // Only this bounds the memory, and it does so for the whole process; nothing else here comes near.
  setFlagsFromString(`--wasm-max-mem-pages=${MOST_MEMORY / MEMORY_PAGE}`);
  const inOrder = inCallOrder();
  let thread: Promise<{ drawer: Drawer; end(): void }> | null = null;
  let idle: NodeJS.Timeout | undefined;

  async function startThread() {
    const worker = new Worker(new URL(drawingWorker));
    // It alone is no reason to go on running.
    worker.unref();
    const object = await ThreadObject.start(worker, null);
    return { drawer: object.client<Drawer>(), end: () => void worker.terminate() };
  }

  async function endThread(): Promise<void> {
    const ended = thread;
    thread = null;
    (await ended?.catch(() => null))?.end();
  }

  async function draw(drawing: Uint8Array): Promise<Buffer | null> {
    clearTimeout(idle);
    let late: NodeJS.Timeout | undefined;
    try {
      thread ??= startThread();
      const { drawer, end } = await thread;
      late = setTimeout(end, LONGEST_MS);
      const { buffer, byteOffset, byteLength } = await drawer.draw(drawing);
      return Buffer.from(buffer, byteOffset, byteLength);
    } catch {
      await endThread();
      return null;
    } finally {
      clearTimeout(late);
      idle = setTimeout(endThread, IDLE_MS).unref();
    }
  }

  return (drawing, gone) =>
    inOrder(async () => {
      gone.throwIfAborted();
      return draw(drawing);
    });
}

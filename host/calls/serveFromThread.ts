import { parentPort } from 'node:worker_threads';
import type { Frame } from '../../src/native/host/frames';
import { CallServer } from './CallServer';
import { methodsOf } from './methodsOf';

/**
 * Answers the calls of a ThreadObject with the one object that is made of its data, until it is closed. The data
 * comes when the thread is up already, so that it can start before anyone knows what for.
 */
export function serveFromThread<T>(
  create: (data: T) => { close(): void } | Promise<{ close(): void }>,
): void {
  const port = parentPort;
  if (!port) throw new Error('This file runs in a thread of its own');
  port.once('message', async (data: T) => {
    const object = await create(data);
    const close = object.close.bind(object);
    object.close = () => {
      close();
      // Without its port the thread has nothing left to do and ends; the answer goes out before.
      setImmediate(() => port.close());
    };
    const server = new CallServer((frame) => port.postMessage(frame), object);
    port.on('message', (frame: Frame) => server.receive(frame));
    port.postMessage(methodsOf(object));
  });
}

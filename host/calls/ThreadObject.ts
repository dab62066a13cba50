import { once } from 'node:events';
import type { TransferListItem, Worker } from 'node:worker_threads';
import { CallClient } from '../../src/native/host/CallClient';
import { encodeFrame, type Frame } from '../../src/native/host/frames';
import { describeError } from '../describeError.mjs';

/** An object that a thread of its own serves. Frames go to it and come from it as they are. */
export class ThreadObject {
  readonly methods: string[];
  /** Settles when the thread has ended, because the object was closed or because of a failure. */
  readonly ended: Promise<void>;
  readonly #worker: Worker;

  /** @param worker runs a file that calls `serveFromThread`, and was given nothing yet */
  static async start(worker: Worker, data: unknown, transferred?: TransferListItem[]): Promise<ThreadObject> {
    worker.postMessage(data, transferred);
    const [methods] = (await Promise.race([
      once(worker, 'message'),
      once(worker, 'exit').then(() => {
        throw new Error('The thread has ended before it began');
      }),
    ])) as [string[]];
    return new ThreadObject(worker, methods);
  }

  private constructor(worker: Worker, methods: string[]) {
    this.#worker = worker;
    this.methods = methods;
    this.ended = new Promise((resolve) => {
      worker.on('exit', () => resolve());
    });
    // Callers learn of it by the end; with nobody listening, the failure would take the whole host along.
    worker.on('error', (error) => console.error(`A thread of the host has failed: ${describeError(error)}`));
  }

  /** The object for callers in this thread. */
  client<T>(): T {
    const client = new CallClient((frame) => this.forward(frame));
    this.connect((frame) => client.receive(frame));
    this.ended.then(() => client.end(new Error('The connection is closed')));
    return client.object({ id: 1, methods: this.methods, members: {} });
  }

  connect(receive: (frame: Frame) => void): void {
    this.#worker.on('message', receive);
  }

  forward(frame: Frame): void {
    if (typeof frame === 'string') {
      this.#worker.postMessage(frame);
      return;
    }
    // A small frame is a part of the buffer that the socket was read into, and would take all of it along.
    const own = frame.byteLength === frame.buffer.byteLength ? frame : new Uint8Array(frame);
    this.#worker.postMessage(own, [own.buffer]);
  }

  async close(): Promise<void> {
    this.forward(encodeFrame(1, 0, ['close'], () => undefined));
    await this.ended;
  }
}

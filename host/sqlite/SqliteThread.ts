import { once } from 'node:events';
import { Worker } from 'node:worker_threads';
import { encodeFrame, type Frame } from '../../src/native/host/frames';
import { RelayedObject } from '../calls/RelayedObject';
import workerFile from './sqliteWorker.ts?thread';

/** One connection with a thread of its own: a waiting writer must not hold up the transaction that it waits for. */
export class SqliteThread extends RelayedObject {
  readonly methods: string[];
  readonly #worker: Worker;
  readonly ended: Promise<unknown>;

  static async open(file: string): Promise<SqliteThread> {
    const worker = new Worker(new URL(workerFile), { workerData: { file } });
    const [methods] = (await once(worker, 'message')) as [string[]];
    return new SqliteThread(worker, methods);
  }

  private constructor(worker: Worker, methods: string[]) {
    super();
    this.#worker = worker;
    this.ended = once(worker, 'exit');
    this.methods = methods;
  }

  connect(receive: (frame: Frame) => void): void {
    this.#worker.on('message', receive);
  }

  forward(frame: Frame): void {
    this.#worker.postMessage(frame);
  }

  /** Rolls back what is open. The thread ends by itself once its connection is closed. */
  async close(): Promise<void> {
    this.forward(encodeFrame(1, 0, ['close'], () => undefined));
    await this.ended;
  }
}

import { clock } from '../clock';
import type { ProviderSyncCrypto } from '../providerSyncCrypto';
import { webCrypto } from './webCrypto';

export type WorkerMethod = Exclude<keyof ProviderSyncCrypto, 'randomBytes'>;

export type WorkerAnswer = { value: unknown } | { failure: string };

/** Null when it does not start, as after an update of the files that the page came from. */
function startWorker(): Promise<Worker | null> {
  const worker = new Worker(new URL('./cryptoWorker.ts', import.meta.url), { type: 'module' });
  return new Promise((resolve) => {
    worker.onmessage = () => resolve(worker);
    worker.onerror = () => resolve(null);
  });
}

/** Leaves the work to a thread of its own: on a backup of megabytes it would hold the screen. */
export function createWorkerCrypto(): ProviderSyncCrypto {
  let starting: Promise<Worker | null> | null = null;

  async function run<T>(method: WorkerMethod, argument: unknown): Promise<T> {
    starting ??= startWorker();
    const worker = await starting;
    // A failure would pass for a wrong key.
    if (!worker) return webCrypto[method](argument as never) as T;
    const { port1, port2 } = new MessageChannel();
    // Megabytes are copied on either way, and callers have worked on them before and go on afterwards.
    await clock.yieldToUi();
    return new Promise<T>((resolve, reject) => {
      port1.onmessage = ({ data }: MessageEvent<WorkerAnswer>) => {
        port1.close();
        if ('value' in data) resolve(data.value as T);
        else reject(new Error(data.failure));
      };
      worker.postMessage([method, argument], [port2]);
    }).finally(clock.yieldToUi);
  }

  return {
    encrypt: (message) => run('encrypt', message),
    decrypt: (message) => run('decrypt', message),
    digest: (text) => run('digest', text),
    randomBytes: webCrypto.randomBytes,
  };
}

import type { ProviderSyncCrypto } from '../providerSyncCrypto';
import { receiveTexts, sendTexts, type TextsToSend } from './textsByPort';
import { webCrypto } from './webCrypto';

export type WorkerMethod = Exclude<keyof ProviderSyncCrypto, 'randomBytes'>;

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

  async function run<T>(method: WorkerMethod, argument: TextsToSend): Promise<T> {
    starting ??= startWorker();
    const worker = await starting;
    // A failure would pass for a wrong key.
    if (!worker) return webCrypto[method](argument as never) as T;
    const { port1, port2 } = new MessageChannel();
    worker.postMessage(method, [port2]);
    await sendTexts(port1, argument);
    const answer = await receiveTexts(port1);
    port1.close();
    if (typeof answer === 'object' && answer.failure) throw new Error(answer.failure);
    return answer as T;
  }

  return {
    encrypt: (message) => run('encrypt', message),
    decrypt: (message) => run('decrypt', { ...message }),
    digest: (text) => run('digest', text),
    randomBytes: webCrypto.randomBytes,
  };
}

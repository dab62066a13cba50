import type { WorkerMethod } from './createWorkerCrypto';
import { receiveTexts, sendTexts, type Texts } from './textsByPort';
import { webCrypto } from './webCrypto';

async function answer(method: WorkerMethod, argument: Texts): Promise<Texts> {
  try {
    return (await webCrypto[method](argument as never)) as Texts;
  } catch (error) {
    return { failure: String(error) };
  }
}

self.onmessage = async ({ data: method, ports: [port] }: MessageEvent<WorkerMethod>) => {
  if (port) await sendTexts(port, await answer(method, await receiveTexts(port)));
};

self.postMessage('ready');

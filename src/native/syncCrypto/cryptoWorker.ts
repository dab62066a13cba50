import type { WorkerAnswer, WorkerMethod } from './createWorkerCrypto';
import { webCrypto } from './webCrypto';

async function answer([method, argument]: [WorkerMethod, never]): Promise<WorkerAnswer> {
  try {
    return { value: await webCrypto[method](argument) };
  } catch (error) {
    return { failure: String(error) };
  }
}

self.onmessage = async ({ data, ports: [port] }: MessageEvent<[WorkerMethod, never]>) =>
  port?.postMessage(await answer(data));

self.postMessage('ready');

import { randomUUID } from 'node:crypto';
import { onTestFinished } from 'vitest';
import { startTestServer } from '../../host/http/startTestServer';
import { createMediaRelay } from '../../host/media/createMediaRelay';
import type { VideoSource } from '../../src/native/systemPlayer';
import { startProviderServer } from '../provider/startProviderServer';

/** A relay for the running test, with a provider of everything that players meet and a page that plays it. */
export async function startTestRelay() {
  const provider = await startProviderServer({ hasStreamsToTry: true });
  const relay = createMediaRelay();
  const gone = new AbortController();
  const page = relay.forPage(gone.signal);
  const origin = await startTestServer((request, response) => void relay.answer(request, response));
  onTestFinished(async () => {
    await relay.close();
    await provider.close();
  });
  return {
    provider,
    relay,
    page,
    leavePage: () => gone.abort(new Error('The page has gone')),
    open: (url: string, headers?: VideoSource['headers']) =>
      page.open(randomUUID(), { url, contentType: 'auto', headers }),
    /** As a player asks for what is at the address. */
    get: (address: string, init?: RequestInit) => fetch(new URL(address, origin), init),
  };
}

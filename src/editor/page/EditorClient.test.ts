/*
 * Checks that a request whose answer has begun but never completes is given up as unreachable,
 * both when the connection breaks and when it merely falls silent.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { askForApproval, EditorClient } from './EditorClient';

test.each([
  ['breaks off', (body: ReadableStreamDefaultController) => body.error(new TypeError('network error'))],
  ['never ends, as the phone has left the network', () => vi.advanceTimersByTime(15_000)],
])('nobody waits for an answer that %s', async (_, cut) => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  let answer!: ReadableStreamDefaultController;
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (_path, options) => {
    const body = new ReadableStream({
      start(controller) {
        answer = controller;
        controller.enqueue(new TextEncoder().encode('{"providers":['));
      },
    });
    options?.signal?.addEventListener('abort', () => answer.error(options.signal?.reason));
    return new Response(body);
  });
  onTestFinished(() => {
    vi.useRealTimers();
    vi.restoreAllMocks();
  });
  for (const ask of [() => new EditorClient('token').readProviders(), () => askForApproval('nonce')]) {
    // The expectation is attached before the cut, so the rejection already has a handler when it
    // comes.
    const asked = expect(ask()).rejects.toMatchObject({ kind: 'unreachable' });
    await vi.waitFor(() => expect(answer).toBeDefined());
    cut(answer);
    await asked;
    // Otherwise the next round would find the old stream and cut that one.
    answer = undefined as never;
  }
});

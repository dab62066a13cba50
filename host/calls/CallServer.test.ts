/*
 * Joins a CallClient and a CallServer directly, without a socket or thread, and checks that a
 * reply body whose stream fails unread is dropped from the server's objects.
 */
import { setImmediate as nextTurn } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { createHttpReply } from '../../src/native/createHttpReply';
import { CallClient } from '../../src/native/host/CallClient';
import type { HttpClient } from '../../src/native/httpClient';
import { CallServer } from './CallServer';

test('a reply that was given up unread is not kept for its page', async () => {
  let giveUp = () => {};
  const body = new ReadableStream<Uint8Array>({
    start(controller) {
      giveUp = () => controller.error(new Error('Nobody reads'));
    },
  });
  const client: CallClient = new CallClient((frame) => server.receive(frame));
  const server = new CallServer((frame) => client.receive(frame));
  const head = { status: 404, url: 'http://tv.test', headers: [] };
  const { request } = client.object<HttpClient>(
    server.offer({ request: async () => createHttpReply(head, body) }),
  );
  const reply = await request('');
  giveUp();
  // The server forgets the body in a promise callback, which needs this turn to run. Were the body
  // still kept, reading would fail with "Nobody reads" instead.
  await nextTurn();
  await expect(reply.text()).rejects.toThrow('Nothing here answers');
});

import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import net from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { json } from 'node:stream/consumers';
import { expect, onTestFinished, test } from 'vitest';
import { claimFolder } from './claimFolder.mjs';

const REQUEST = { link: 'velmora://home', open: true };

function createFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'velmora-claim-'));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
  return folder;
}

test('the one that runs answers a start of the version before, and one that cannot end its half, as on Windows', async () => {
  const folder = createFolder();
  const claim = await claimFolder(folder, REQUEST, async ({ link }) => `opened ${link}`);
  if ('leave' in claim) onTestFinished(claim.leave);
  const ask = async (send: (socket: net.Socket) => void) => {
    const socket = net.connect({ path: join(folder, 'host.sock'), allowHalfOpen: true });
    onTestFinished(() => void socket.destroy());
    send(socket);
    return json(socket);
  };
  const answer = { answer: 'opened velmora://home' };
  expect(await ask((socket) => socket.end(JSON.stringify(REQUEST)))).toEqual(answer);
  expect(await ask((socket) => socket.write(`${JSON.stringify(REQUEST)}\n`))).toEqual(answer);
});

test('a start reaches one of the version before, which waits for the end of the request', async () => {
  const folder = createFolder();
  writeFileSync(join(folder, 'host.lock'), '');
  const former = net.createServer({ allowHalfOpen: true }, async (socket) => {
    const request = await json(socket.iterator({ destroyOnReturn: false }));
    socket.end(JSON.stringify({ answer: request }));
  });
  await new Promise<void>((resolve) => former.listen(join(folder, 'host.sock'), resolve));
  onTestFinished(() => void former.close());
  expect(await claimFolder(folder, REQUEST, async () => 'mine')).toEqual({ answer: REQUEST });
});

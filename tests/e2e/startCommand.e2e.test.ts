/*
 * Runs host/start.mjs as a real child process and watches what a user of the command line would
 * see: its first words, its exit code and what it leaves in its data folder. The helper
 * startCommand gives each caller a fresh folder and waits for the first output, from which it
 * reads the address. The tests then send signals, close pipes or put faults into the process
 * through a script that Node loads first. One test spawns the app by hand, because it closes the
 * output that the helper would wait for.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { expect, onTestFinished, test } from 'vitest';
import { enterApp } from '../siege/enterApp';

/** @param script runs in the app's own process before it starts */
async function startCommand(script = '', options = ['--no-open', '--port', '0'], environment = {}) {
  // With a folder per start, no lock or database of another test can get in the way.
  const data = mkdtempSync(join(tmpdir(), 'velmora-start-'));
  const args = ['host/start.mjs', '--data', data, ...options];
  // The script travels as a data URL, so Node evaluates it as a module before start.mjs and no
  // file has to be written. btoa takes Latin-1 characters only and throws on others, so scripts
  // must keep to those.
  const app = spawn(process.execPath, ['--import', `data:text/javascript;base64,${btoa(script)}`, ...args], {
    stdio: ['ignore', 'pipe', 'pipe'],
    env: { ...process.env, ...environment },
  });
  // This must listen before anything else is awaited, for an exit that came earlier would be
  // missed. It resolves to the pair of exit code and signal, of which one is null.
  const ended = once(app, 'exit');
  const complaints = text(app.stderr);
  // A test may stop reading them.
  complaints.catch(() => {});
  // Killing a process that has already ended does no harm. The folder goes only after the exit,
  // when nothing can write to it any more.
  onTestFinished(async () => {
    app.kill('SIGKILL');
    await ended;
    rmSync(data, { recursive: true });
  });
  // Only the first chunk is read, so the address has to be in it. Later output stays for the test,
  // as the one about failing windows needs.
  const [greeting] = await once(app.stdout, 'data');
  const [address] = /http:\S+/.exec(String(greeting))!;
  return { app, data, ended, complaints, address, port: new URL(address).port };
}

test('Ctrl+C closes the databases, however often it arrives', async () => {
  const { app, data, ended, complaints } = await startCommand();
  // A signal each millisecond makes sure that more of them arrive while the app is already
  // closing.
  const presses = setInterval(() => app.kill('SIGINT'), 1);
  const end = await ended;
  clearInterval(presses);
  // Code 0 with no signal means that the app ended by itself. Had SIGINT killed it, this would be
  // [null, 'SIGINT'].
  expect([end, await complaints]).toEqual([[0, null], '']);
  // A database in WAL mode that was not closed would leave its -wal and -shm files here, and the
  // list would be longer.
  expect(readdirSync(data).sort()).toEqual(['host.lock', 'velmora.db']);
});

test('an error that nobody waits for ends the app only while it closes', async () => {
  // SIGUSR2 brings two failures, a rejected promise and an exception from a callback. SIGINT
  // brings a third, which falls into the closing.
  const { app, ended, complaints, port } = await startCommand(`
    const fail = () => { throw new Error('No answer from http://tv.test/live/anna/secret/7.ts') };
    process.on('SIGUSR2', () => { Promise.resolve().then(fail); setImmediate(fail) });
    process.on('SIGINT', () => setImmediate(fail));`);
  app.kill('SIGUSR2');
  // The fetch has to come after the failure, so this waits until the app has reported something.
  await once(app.stderr, 'data');
  expect(await (await fetch(`http://127.0.0.1:${port}`)).text()).toContain('npm start');
  app.kill('SIGINT');
  expect(await ended).toEqual([1, null]);
  // Two failures from SIGUSR2 and one from SIGINT make three lines. The pattern runs to the end of
  // each line, so the match also proves that nothing of the address, with its name and secret, was
  // printed.
  expect((await complaints).match(/No answer from .*/g)).toEqual(Array(3).fill('No answer from …'));
});

test('the app goes on quietly where nobody reads any more what it says', async () => {
  // The exit code carries the number of uncaught exceptions within half a second, at most 9. The
  // error thrown on purpose counts as one. If writing about it to a closed pipe raised another,
  // the code would be 2 or more.
  const { app, ended } = await startCommand(`
    process.on('SIGUSR2', () => {
      let errors = 0;
      process.on('uncaughtException', () => errors++);
      setTimeout(() => process.exit(Math.min(errors, 9)), 500);
      throw new Error('Out of order');
    });`);
  // With the reading ends gone, what the app writes from now on fails with a broken pipe.
  app.stdout.destroy();
  app.stderr.destroy();
  app.kill('SIGUSR2');
  expect(await ended).toEqual([1, null]);
});

test('the app starts also where nobody reads what it says', async () => {
  const data = mkdtempSync(join(tmpdir(), 'velmora-start-'));
  // It says so at each start.
  writeFileSync(join(data, 'google-client.json'), '{}', { mode: 0o644 });
  const args = ['host/start.mjs', '--no-open', '--port', '0', '--data', data];
  const app = spawn(process.execPath, args, { stdio: ['ignore', 'pipe', 'pipe'] });
  const ended = once(app, 'exit');
  onTestFinished(async () => {
    app.kill('SIGKILL');
    await ended;
    rmSync(data, { recursive: true });
  });
  // This happens right after the spawn, so that the app finds its output closed already while it
  // starts.
  app.stdout.destroy();
  app.stderr.destroy();
  // Since the output cannot be read, the socket in the data folder has to tell that the app is up.
  await expect.poll(() => existsSync(join(data, 'host.sock'))).toBe(true);
  // The same arguments mean the same data folder, so this second start meets the first one. Its
  // answer shows that the first is alive and can be reached.
  const next = spawn(process.execPath, args, { stdio: ['ignore', 'pipe', 'ignore'] });
  onTestFinished(() => void next.kill('SIGKILL'));
  expect(String((await once(next.stdout, 'data'))[0])).toContain('already running');
});

test('a statement that goes on and on does not keep the app from ending: the next start waits for that', async () => {
  const { app, address, ended } = await startCommand();
  const { sqlEngine, keyValueStore } = (await enterApp(address, () => {})).modules;
  const database = await sqlEngine!.open('long.db');
  // The recursion has no end, and max has to see each row before it can answer, so the statement
  // runs until something stops it.
  const numbers = 'WITH RECURSIVE n (i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n)';
  // Nobody waits for this answer. The catch keeps the broken connection at the end from failing
  // the test as an unhandled rejection.
  database.first(`${numbers} SELECT max(i) FROM n`).catch(() => {});
  // What was sent before this has reached its thread.
  await keyValueStore!.getItem('any');
  const toldAt = Date.now();
  app.kill('SIGTERM');
  await ended;
  expect(Date.now() - toldAt).toBeLessThan(15_000);
});

test.each(['EADDRINUSE', 'EACCES'])(
  'where its usual port cannot be had (%s), the app takes another one',
  async (code) => {
    // Just the usual port, 8417, is refused; any other goes to the real listen. The error comes
    // through setImmediate because a real one arrives after listen has returned, when the caller
    // has had time to attach its handler.
    const { port } = await startCommand(
      `import { Server } from 'node:net';
    const { listen } = Server.prototype;
    Server.prototype.listen = function (port, ...rest) {
      if (port !== 8417) return listen.call(this, port, ...rest);
      setImmediate(() => this.emit('error', Object.assign(new Error('listen'), { code: '${code}' })));
    };`,
      ['--no-open'],
    );
    expect(await (await fetch(`http://127.0.0.1:${port}`)).text()).toContain('npm start');
  },
);

// The shell script stands in for the browser. It notes each start in a file, then either ends with
// code 1 or kills itself, so both an exit code and a signal are tried.
test.each(['exit 1', 'kill -9 $$'])('a window that fails (%s) is opened once more', async (end) => {
  const folder = mkdtempSync(join(tmpdir(), 'velmora-browser-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const browser = join(folder, 'browser');
  writeFileSync(browser, `#!/bin/sh\necho started >> '${folder}/starts'\n${end}\n`, { mode: 0o755 });
  // Without --no-open the app opens a window, and the variable leads it to the script.
  const { app } = await startCommand('', ['--port', '0'], { DISPLAY: ':0', VELMORA_CHROMIUM: browser });
  const [farewell] = await once(app.stdout, 'data');
  expect(String(farewell)).toMatch(/^No window shows Velmora.* http:\S+open\?word=\S+\n$/);
  // Two lines mean the first start and one more try, and no third.
  expect(readFileSync(join(folder, 'starts'), 'utf8')).toBe('started\n'.repeat(2));
});

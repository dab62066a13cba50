import { Readable } from 'node:stream';
import { expect, test } from 'vitest';
import { MediaError } from '../MediaError';
import { type ConverterRun, runConverter } from './runConverter';

/** A converter that writes at once, and tells of its input when it has. */
function run(part: Partial<ConverterRun>) {
  return runConverter({
    program: 'sh',
    arguments: ['-c', 'printf media; sleep 0.1; printf "\\nStream mapping:\\n" >&2; exec sleep 60'],
    signal: new AbortController().signal,
    onMedia: async () => {},
    onText: async () => {},
    ...part,
  });
}

test('what nobody wants of an input is not passed on, however fast it comes', async () => {
  const onInput = () => Promise.reject(new Error('Another command, please'));
  const onMedia = () => expect.unreachable();
  expect(await run({ onInput, onMedia })).toEqual({ isWhole: false, hasWritten: false });
});

test('a conversion that is ended has no result', async () => {
  const player = new AbortController();
  const end = run({ signal: player.signal, onMedia: async () => player.abort(new Error('Gone')) });
  await expect(end).rejects.toThrow('Gone');
});

test('a source that breaks off says why', async () => {
  async function* breakOff() {
    yield Buffer.alloc(188);
    throw new MediaError('unreachable');
  }
  const input = Readable.from(breakOff(), { objectMode: false });
  await expect(run({ input, arguments: ['-c', 'exec sleep 60'] })).rejects.toMatchObject({
    code: 'unreachable',
  });
});

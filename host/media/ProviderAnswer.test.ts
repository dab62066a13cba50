import { Readable, Writable } from 'node:stream';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { expect, onTestFinished, test, vi } from 'vitest';
import { ProviderAnswer } from './ProviderAnswer';

function answerWith(body: Readable): ProviderAnswer {
  const facts = { status: 206, url: new URL('http://tv.test'), offset: 0, length: 6, size: 6 };
  return new ProviderAnswer(body, { ...facts, takesRanges: true }, new AbortController());
}

test.each([
  ['is given up', true, 1],
  ['may last while a paused player wants nothing', false, 0],
])('the silence of a connection %s', async (_, wantsMore, questions) => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date'] });
  onTestFinished(() => void vi.useRealTimers());
  const body = new Readable({ read() {} });
  const answer = answerWith(body);
  const askForRest = vi.fn(async () => answerWith(Readable.from([Buffer.from('end')])));
  answer.goOnWith(askForRest);
  const cut = vi.fn();
  answer.onEnd(cut);
  const player = new Writable({ highWaterMark: 1, write: (_piece, _encoding, done) => wantsMore && done() });
  void answer.sendTo(player);
  body.push('the');
  await nextTurn();
  vi.advanceTimersByTime(3_600_000);
  for (let turn = 0; turn < 10; turn++) await nextTurn();
  expect(askForRest).toHaveBeenCalledTimes(questions);
  // Nobody else has taken the account.
  expect(cut).not.toHaveBeenCalled();
});

test('the rest of a film is not asked for while a paused player wants nothing', async () => {
  const body = new Readable({ read() {} });
  const answer = answerWith(body);
  const askForRest = vi.fn(async () => answerWith(Readable.from([Buffer.from('end')])));
  answer.goOnWith(askForRest);
  let received = '';
  let play = () => {};
  const player = new Writable({
    highWaterMark: 1,
    write(piece, _, done) {
      received += piece;
      play = done;
    },
  });
  const sent = answer.sendTo(player);
  body.push('the');
  await vi.waitUntil(() => received === 'the');
  body.destroy();
  for (let turn = 0; turn < 10; turn++) await nextTurn();
  expect(askForRest).not.toHaveBeenCalled();
  play();
  await sent;
  expect([received, askForRest.mock.calls]).toEqual(['theend', [[3, expect.any(AbortSignal)]]]);
});

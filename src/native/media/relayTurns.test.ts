import { expect, test } from 'vitest';
import type { MediaRelay, RelayedMedia } from '../mediaRelay';
import { installNativeModules } from '../nativeModules';

/** What the host was asked, in order, and how it answers each opening and closing. */
const asked: string[] = [];
const answers: (() => void)[] = [];
const relay: Partial<MediaRelay> = {
  open: (_id, { url }) =>
    new Promise((resolve) => {
      asked.push(`open ${url}`);
      answers.push(() => resolve({ address: url } as RelayedMedia));
    }),
  close: () =>
    new Promise((resolve) => {
      asked.push('close');
      answers.push(resolve);
    }),
};
installNativeModules({ mediaRelay: relay as MediaRelay });
const { handOn, openInTurn } = await import('./relayTurns');

const settled = () => new Promise((resolve) => setTimeout(resolve));

test.each([
  ['before the host answers', false],
  ['while the answer of the host is under way', true],
])('a source that is given up %s is closed before the next one opens', async (_, isAnswered) => {
  asked.length = answers.length = 0;
  const first = new AbortController();
  const opening = openInTurn({ url: '1', contentType: 'auto' }, first.signal);
  const outcome = opening.catch((reason) => reason);
  await settled();
  if (isAnswered) answers.shift()!();
  first.abort(new Error('zapped'));
  const next = openInTurn({ url: '2', contentType: 'auto' }, new AbortController().signal);
  await settled();
  expect(asked).toEqual(['open 1', 'close']);
  while (answers.length > 0) answers.shift()!();
  expect(await outcome).toMatchObject({ message: 'zapped' });
  await settled();
  expect(asked).toEqual(['open 1', 'close', 'open 2']);
  answers.shift()!();
  expect(await next).toEqual({ address: '2' });
});

test.each([
  ['is taken over by the next player', '1', []],
  ['is closed before another one opens', '2', ['close', 'open 2']],
])('a source that its player cannot play %s', async (_, url, expected) => {
  asked.length = answers.length = 0;
  handOn({ url: '1', contentType: 'hls' }, { address: '1' } as RelayedMedia);
  // Views can come and go within one turn.
  await expect(openInTurn({ url, contentType: 'auto' }, AbortSignal.abort())).rejects.toThrow();
  const next = openInTurn({ url, contentType: 'auto' }, new AbortController().signal);
  for (let answered = 0; answered < expected.length; answered++) {
    await settled();
    expect(asked).toEqual(expected.slice(0, answered + 1));
    answers.shift()!();
  }
  expect(await next).toEqual({ address: url });
  expect(asked).toEqual(expected);
});

import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { beforeEach, expect, test } from 'vitest';
import { useExternalPlaybackRestoreFeedback } from './useExternalPlaybackRestoreFeedback';

type Input = Parameters<typeof useExternalPlaybackRestoreFeedback>[0];
let feedback: ReturnType<typeof useExternalPlaybackRestoreFeedback>;
let input: Input;
let root: ReturnType<typeof createRoot>;

function Player(props: Input) {
  feedback = useExternalPlaybackRestoreFeedback(props);
  return null;
}
function show(change: Partial<Input> = {}): void {
  input = { ...input, ...change };
  flushSync(() => root.render(<Player {...input} />));
}
/** Brings the stream back: the function that comes back ends that. */
function restore() {
  let settle!: (outcome: Promise<boolean>) => void;
  const task = new Promise<boolean>((resolve) => {
    settle = resolve;
  });
  const restored = flushSync(() => feedback.withRestoreFeedback(() => task));
  return async (outcome: boolean | Error): Promise<unknown> => {
    settle(outcome instanceof Error ? Promise.reject(outcome) : Promise.resolve(outcome));
    const answer = await restored.catch((error) => error);
    show();
    return answer;
  };
}

beforeEach(() => {
  root = createRoot(document.createElement('div'));
  input = { enabled: true, active: true, sourceKey: 'film' };
  show();
});

test('a picture comes back until its first frame is there', async () => {
  const end = restore();
  expect(feedback.restoringInline).toBe(true);
  expect(await end(true)).toBe(true);
  expect(feedback.restoringInline).toBe(true);
  flushSync(() => feedback.completeRestoreFeedback());
  expect(feedback.restoringInline).toBe(false);
});

test.each([false, new Error('gone')])('after %s nothing comes back', async (outcome) => {
  expect(await restore()(outcome)).toBe(outcome);
  expect(feedback.restoringInline).toBe(false);
});

test.each<Partial<Input>>([{ sourceKey: 'other' }, { active: false }, { enabled: false }])(
  'nothing is waited for any more with %j',
  async (change) => {
    const endFirst = restore();
    show(change);
    expect(feedback.restoringInline).toBe(false);
    show({ enabled: true, active: true, sourceKey: 'film' });
    expect(feedback.restoringInline, 'also when the stream is back').toBe(false);
    // What began first does not end what began later.
    restore();
    await endFirst(false);
    expect(feedback.restoringInline).toBe(true);
  },
);

test('where it is not shown the stream just comes back', async () => {
  show({ enabled: false });
  const end = restore();
  expect(feedback.restoringInline).toBe(false);
  expect(await end(true)).toBe(true);
});

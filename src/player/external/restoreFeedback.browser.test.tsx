/*
 * Tests when the hint that playback is returning to the app appears and goes away. A component
 * without output runs the hook and hands its latest result to the tests, which start restores
 * through it and read the flag during and after.
 */
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { afterEach, expect, test } from 'vitest';
import { useExternalPlaybackRestoreFeedback } from './useExternalPlaybackRestoreFeedback';

const root = createRoot(document.createElement('div'));
let feedback: ReturnType<typeof useExternalPlaybackRestoreFeedback>;
function Session(props: Parameters<typeof useExternalPlaybackRestoreFeedback>[0]) {
  feedback = useExternalPlaybackRestoreFeedback(props);
  return null;
}
const show = (sourceKey: string, enabled = true) =>
  flushSync(() => root.render(<Session enabled={enabled} active sourceKey={sourceKey} />));
/** Whether it shows while the restore runs, and whether it still does afterwards. */
async function restore(task: () => Promise<boolean>): Promise<boolean[]> {
  let restored: Promise<boolean> | undefined;
  // The flush renders the change made at the start of the restore, so the next read sees it and
  // not the render before.
  flushSync(() => {
    restored = feedback.withRestoreFeedback(task);
  });
  const isShownDuring = feedback.restoringInline;
  await restored?.catch(() => {});
  // A frame passes so that updates made after the promise settled can render; the rejection was
  // swallowed above because only the flag matters here.
  await new Promise(requestAnimationFrame);
  return [isShownDuring, feedback.restoringInline];
}

afterEach(() => flushSync(() => root.render(null)));

test('a restore shows from its start to its first frame, or until it fails', async () => {
  show('film');
  expect(await restore(async () => false)).toEqual([true, false]);
  expect(await restore(() => Promise.reject(new Error('refused')))).toEqual([true, false]);
  // Success alone does not end it: the flag stays until the first frame is reported.
  expect(await restore(async () => true)).toEqual([true, true]);
  flushSync(() => feedback.completeRestoreFeedback());
  expect(feedback.restoringInline).toBe(false);
});

test('another stream ends it for good, and switched off it never shows', async () => {
  show('film');
  await restore(async () => true);
  // Returning to "film" brings back the very same key, so a hint that was merely hidden for
  // "other" would show again.
  show('other');
  show('film');
  expect(feedback.restoringInline).toBe(false);
  show('film', false);
  expect(await restore(async () => true)).toEqual([false, false]);
});

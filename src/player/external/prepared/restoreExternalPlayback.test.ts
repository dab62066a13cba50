/*
 * Plays through the ways back into the app with a fake player whose behaviour is spelled out in a
 * short text per row. Each fake step writes to a log, so a row checks the order and number of
 * calls as well as the answer.
 */
import { expect, test } from 'vitest';
import { type ExternalPlaybackRestore, restoreExternalPlayback } from './restoreExternalPlayback';

test.each<[name: string, steps: string, result: string, log: string]>([
  ['the kit takes playback back', 'resume:ok', 'true', 'resume 1'],
  ['it was closed before', 'closed', 'false', ''],
  ['it was closed while the screen came back', 'screen:closed', 'false', 'screen'],
  ['the screen does not come back', 'screen:fails', 'false', 'screen, no screen'],
  ['the kit refuses', 'resume:fails', 'refused', 'resume 1'],
  ['the kit refuses once', 'resume:fails transfer', 'true', 'resume 1, transfer, resume 2'],
  ['the kit refuses twice', 'resume:failsTwice transfer', 'refused', 'resume 1, transfer, resume 2'],
  [
    'it was closed during the second hand-over',
    'resume:fails transfer:closed',
    'false',
    'resume 1, transfer',
  ],
])('playback comes back into the app: %s', async (_name, steps, result, log) => {
  const did: string[] = [];
  // Closing is simulated by flipping this flag, which `isCurrent` reads afresh at each check.
  let isOpen = !steps.startsWith('closed');
  const handoff = (generation: number) => ({ generation }) as ExternalPlaybackRestore['handoff'];
  const restore: ExternalPlaybackRestore = {
    isCurrent: () => isOpen,
    handoff: handoff(1),
    positionMs: 500,
    paused: true,
    async resume({ generation }, ...state) {
      did.push(`resume ${generation}`);
      expect(state).toEqual([500, true]);
      // 'resume:fails' is also the beginning of 'resume:failsTwice', so the first try fails for
      // both words and the second just for the longer one.
      if (steps.includes(generation === 1 ? 'resume:fails' : 'failsTwice')) throw new Error('refused');
    },
  };
  // Without this step `transfer` stays undefined, and the first refusal reaches the caller.
  if (steps.includes('transfer'))
    restore.transfer = async () => {
      did.push('transfer');
      isOpen = !steps.includes('transfer:closed');
      return handoff(2);
    };
  if (steps.includes('screen')) {
    restore.restoreUI = async () => {
      did.push('screen');
      isOpen = !steps.includes('screen:closed');
      // Thrown in both screen rows; when the request was closed meanwhile, the failure callback
      // must stay silent.
      throw new Error('no screen');
    };
    restore.onUIRestoreFailed = () => void did.push('no screen');
  }
  // Turns a rejection into its message, so that true, false and 'refused' compare as text.
  const answer = await restoreExternalPlayback(restore).catch((error: Error) => error.message);
  expect([String(answer), did.join(', ')]).toEqual([result, log]);
});

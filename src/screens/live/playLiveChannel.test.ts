/*
 * Checks which calls a press on a guide programme sets off, using services that write the PIN,
 * stream and player calls into a log instead of playing anything. Each row of the table gives a
 * programme by its hours from now, with switches for the channel, and the log must match in
 * content and order. Time stands still at NOW, so the offsets alone decide what is past, running
 * or to come.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { playGuideProgram } from './playLiveChannel';

const HOUR = 3_600_000;
const NOW = 100 * HOUR;
beforeEach(() => void vi.useFakeTimers({ now: NOW }));
afterEach(() => void vi.useRealTimers());

const channel = { id: 'tv:live:1', providerId: 'tv', name: 'One', url: 'live', catchupDays: 1 };

/** Presses a programme, by its hours from now, and tells what that leads to. */
function press(
  start: number,
  end: number,
  { isLocked = false, hasAddress = true, catchupDays = 1, isEarly = false } = {},
) {
  const log: string[] = [];
  const program = {
    id: 'p',
    channelId: '1',
    title: 'News',
    start: NOW + start * HOUR,
    end: NOW + end * HOUR,
  };
  playGuideProgram(
    { ...channel, catchupDays },
    program,
    { categoryTitle: 'News', returnTab: 'epg' },
    {
      // The player opens only if playStream returns true. push returns the new length, 1 for the
      // first entry, so the comparison holds.
      isSelectSuppressed: () => isEarly,
      isChannelLocked: () => isLocked,
      askForPin: (id) => log.push(`PIN for ${id}`),
      getCatchupUrl: () => (hasAddress ? 'recording' : null),
      playStream: ({ url }) => log.push(url) > 0,
      openPlayer: ({ focusChannelId, returnTab }) => log.push(`back to ${focusChannelId} in ${returnTab}`),
    },
  );
  return log;
}
const BACK = 'back to tv:live:1 in epg';

// Each row binds its press instead of making it, because the table is built before beforeEach sets
// the clock. With one archive day, a programme that began 30 hours ago lies outside the 24 hours
// and goes live.
test.each([
  ['a past programme from the archive', press.bind(null, -3, -2), ['recording', BACK]],
  ['the running programme live', press.bind(null, -1, 1), ['live', BACK]],
  ['a programme to come live', press.bind(null, 1, 2), ['live', BACK]],
  ['one that the archive has dropped live', press.bind(null, -30, -29), ['live', BACK]],
  ['one without an archive live', press.bind(null, -3, -2, { catchupDays: 0 }), ['live', BACK]],
  ['one without an address live', press.bind(null, -3, -2, { hasAddress: false }), ['live', BACK]],
  [
    'recordings of a locked channel after the PIN',
    press.bind(null, -3, -2, { isLocked: true }),
    ['PIN for tv:live:1'],
  ],
  ['nothing live for the press that led there', press.bind(null, -1, 1, { isEarly: true }), []],
  ['a recording at once', press.bind(null, -3, -2, { isEarly: true }), ['recording', BACK]],
])('the guide plays %s', (_, pressed, log) => expect(pressed()).toEqual(log));

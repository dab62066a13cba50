/*
 * Drives the controller between a scripted device and a hand-made player, which both write into
 * one shared log, so an expected string fixes the order of calls across the two sides. A test
 * changes the player with show(), lets the device speak with device.report(), and then reads what
 * came of it with told(). The published status and ownership are checked separately through
 * state(). Since told() empties the log, each expectation covers just the time since the previous
 * one.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ScriptedPreparation } from '../../../../tests/stage/ScriptedPreparation';
import type { VLPlayerKitExternalPlaybackHandoff } from '../../../native/playerKit';
import type { PictureInPictureHandoffSnapshot } from './createPictureInPictureHandoffSnapshot';
import {
  type PictureInPicturePlayer,
  PreparedPictureInPictureController,
} from './PreparedPictureInPictureController';

let log: string[];
let device: ScriptedPreparation;
let controller: PreparedPictureInPictureController;
let player: PictureInPicturePlayer;
let isLive: boolean;
let unmount: () => void;

/**
 * setImmediate fires after the promise callbacks that are already queued, so chains of awaits in
 * the controller have run as far as they can before the log is read. Splicing from 0 hands out the
 * entries and empties the log in place, which keeps the array shared with the device.
 */
async function told(): Promise<string> {
  await new Promise(setImmediate);
  return log.splice(0).join(', ');
}

function show(logicalStreamId: string, change: Partial<PictureInPicturePlayer> = {}): void {
  // An empty stream id gives an empty source as well, which is how the tests say that nothing is
  // playing.
  const sourceUrlRevision = logicalStreamId && `http://tv.example/${logicalStreamId}.mkv`;
  // Spreading the old player keeps earlier changes: a playerSessionGeneration of 2 given once
  // stays for later calls.
  player = { ...player, logicalStreamId, sourceUrlRevision, ...change };
  controller.update(player);
}

const state = () => {
  const { state: machine, hasOwner } = controller.published.get();
  return `${machine.status}${hasOwner ? ', owned' : ''}`;
};

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  log = [];
  isLive = false;
  device = new ScriptedPreparation(log);
  controller = new PreparedPictureInPictureController(device.module);
  // Counts up with every pause of the app, so the number at the end of a log entry tells which
  // handoff was given back: "after 2" means the one from the second pause.
  let generation = 0;
  const say = (what: string) => Promise.resolve(void log.push(what));
  player = {
    logicalStreamId: '',
    sourceUrlRevision: '',
    logicalSessionRevision: 1,
    userAgent: null,
    // Reads the outer player when it is called, so a snapshot belongs to the stream shown at that
    // moment. It carries no playerSessionGeneration, which makes the controller skip its
    // comparison of generations.
    getSnapshot: async () => {
      const { logicalStreamId, sourceUrlRevision, logicalSessionRevision } = player;
      return {
        logicalStreamId,
        sourceUrlRevision,
        sourceUrl: sourceUrlRevision,
        logicalSessionRevision,
        positionMs: 5000,
        paused: false,
        isLive,
        externalSubtitleUrls: [],
        selectedSecondaryTextTrackStableKey: null,
        selectedSecondaryTextSourceIndex: null,
      } as unknown as PictureInPictureHandoffSnapshot;
    },
    onPauseInline: async () => {
      generation += 1;
      log.push(`app pauses ${generation}`);
      return { generation } as VLPlayerKitExternalPlaybackHandoff;
    },
    onRestoreInline: ({ logicalStreamId }, positionMs, paused, handoff) =>
      say(
        `app goes on with ${logicalStreamId} at ${positionMs}${paused ? ', paused' : ''} after ${handoff.generation}`,
      ),
    onAbandonInline: (handoff) => say(`app leaves ${handoff.generation}`),
    onRestoreUserInterface: async () => {
      log.push('screen');
      return true;
    },
    notify: (key, percent) => void log.push(key.replace('player.', '') + (percent ?? '')),
  };
  // The player has to be known before mounting and starting, because the controller reads it
  // without a check.
  show('film');
  unmount = controller.mount();
});
afterEach(() => {
  unmount();
  vi.restoreAllMocks();
});

async function openSmallWindow(): Promise<void> {
  expect(await controller.start('prepared-hls')).toBe(true);
  device.report('active');
  // Drops the entries of the start, so a test begins with an empty log and a session that is
  // active.
  log.length = 0;
}

test('a film goes into the small window and comes back where it stopped', async () => {
  expect(await controller.start('prepared-hls')).toBe(true);
  expect(await told()).toBe('pipPreparing, app pauses 1, prepare http://tv.example/film.mkv 5000, start s1');
  device.report('active', { relativePositionMs: 100 });
  expect(state()).toBe('active, owned');
  // The session already owns the player, so a second start is refused without a notice or a call
  // to the device.
  expect(await controller.start('prepared-hls')).toBe(false);
  // NaN is no usable position and reaches the device as 0.
  await controller.seek(Number.NaN);
  await controller.setPaused(true);
  expect(await told()).toBe('pipReady, seek s1 0, pause s1');

  // Neither of these two reports may end anything: the first names another session, the second
  // carries the token of another request. A single "stop s1" in the log below proves it.
  device.report('stopped', { sessionId: 'other' });
  device.report('stopped', { requestToken: 'film:0:0' });
  device.report('stopping');
  device.report('stopped', { absolutePositionMs: 950, paused: true });
  expect(await told()).toBe('stop s1, app goes on with film at 950, paused after 1');
  expect(state()).toBe('idle');
});

test('a live channel goes on where it is, and cannot be sought', async () => {
  isLive = true;
  await openSmallWindow();
  expect(await controller.seek(1)).toBe(false);
  // The reported 950 is ignored for a channel: the app gets null. The notice comes last, after
  // playback has returned.
  device.report('failed', { resumePositionMs: 950, reason: 'thermal_limit' });
  expect(await told()).toBe('stop s1, app goes on with film at null after 1, pipThermalLimit');
});

test('without a strategy or a stream there is no small window', async () => {
  expect(await controller.start('unavailable')).toBe(false);
  show('');
  expect(await controller.start('prepared-hls')).toBe(false);
  expect(await told()).toBe('pictureInPictureUnavailable, pictureInPictureUnavailable');
});

test('a preparation that fails gives the player back; one that does not end keeps it', async () => {
  const fail = () => Promise.reject(Object.assign(new Error('no'), { code: 'insufficient_storage' }));
  device.next.prepare = fail;
  expect(await controller.start('prepared-hls')).toBe(false);
  // The app had paused already, so it gets the film back at the 5000 of the snapshot before the
  // notice appears.
  expect(await told()).toMatch(/stop all, app goes on with film at 5000 after 1, pipStorageUnavailable$/);
  expect(state()).toBe('idle');

  device.next.prepare = fail;
  // When the stop fails too, the device may still be playing. The app is therefore not resumed,
  // and the owner stays set, which blocks further starts.
  device.next.stop = fail;
  expect(await controller.start('prepared-hls')).toBe(false);
  expect(await told()).toMatch(/stop all, pictureInPictureUnavailable$/);
  expect(state()).toBe('failed, owned');
});

test('another stream during the preparation ends it, and what comes of it is stopped', async () => {
  let finish!: (stream: object) => void;
  device.next.prepare = () =>
    new Promise((resolve) => {
      finish = resolve;
    });
  const started = controller.start('prepared-hls');
  await told();
  // There is no session yet that could move, so everything on the device is stopped instead.
  show('other');
  expect(await told()).toBe('stop all');
  // The session turns up after that stop and has to be ended by its own id. No second "stop all"
  // follows, because the failing request shares the one already made.
  finish({ sessionId: 's1' });
  expect(await started).toBe(false);
  expect(await told()).toBe('stop s1');
  expect(state()).toBe('idle');

  // The kit still held the film; it can let go once it plays the other stream.
  show('other', { playerSessionGeneration: 2 });
  expect(await told()).toBe('app leaves 1');
});

test('the small window follows to another stream, and goes with the last one', async () => {
  await openSmallWindow();
  await controller.setPaused(true);
  // A new generation of the same stream is no reason to move the small window.
  show('film', { playerSessionGeneration: 2 });
  expect(await told()).toBe('pause s1');
  device.report('paused', { paused: true });
  // The snapshot says playing, yet the source is replaced paused: the state last reported by the
  // small window wins.
  show('other', { logicalSessionRevision: 2 });
  expect(await told()).toBe('app pauses 2, replaceSource s1 http://tv.example/other.mkv paused');
  expect(state()).toBe('active, owned');

  // There and back again, faster than the device can follow.
  show('third');
  // The snapshot of "third" arrives when a newer request exists and is dropped, so the app pauses
  // once, not twice.
  show('other');
  expect(await told()).toBe('app pauses 3, replaceSource s1 http://tv.example/other.mkv paused');
  show('');
  expect(await told()).toBe('stop s1');
  expect(state()).toBe('idle');
});

test('a stream that the small window cannot move to plays on in the app', async () => {
  const fail = () => Promise.reject(new Error('no'));
  await openSmallWindow();
  device.next.replaceSource = fail;
  show('other');
  // The session took over the snapshot of "other" before the device refused it, so that stream
  // goes on in the app, with the second handoff.
  expect(await told()).toBe(
    'app pauses 2, replaceSource s1 http://tv.example/other.mkv playing, stop s1, ' +
      'app goes on with other at 5000 after 2, pictureInPictureUnavailable',
  );

  await openSmallWindow();
  const current = await player.getSnapshot();
  // This snapshot names a stream that the player does not show, so nothing is asked of the app or
  // the device.
  expect(await controller.replace({ ...current, logicalStreamId: 'film' }, 'prepared-hls')).toBe(false);
  expect(await controller.replace({ ...current, isLive: true }, 'direct-avplayer')).toBe(true);
  expect(await told()).toBe('app pauses 4, replaceSource s2 http://tv.example/other.mkv playing');
  expect(await controller.seek(1), 'a channel now').toBe(false);

  // Without a snapshot the session still stands for "other" while the player shows "film".
  // Resuming would bring back the wrong stream, so handoff 4 is abandoned.
  player.getSnapshot = fail;
  show('film');
  expect(await told()).toBe('stop s2, app leaves 4, pictureInPictureUnavailable');
  expect(state()).toBe('idle');
  expect(await controller.replace(current, 'prepared-hls')).toBe(false);
});

test('the way back from the small window waits for the screen, once', async () => {
  // The token contains the time and cannot be written down beforehand, so it is caught on its way
  // to the device. The original prepare is taken out first, or the mock would call itself.
  let requestToken = '';
  const { prepare } = device.module;
  vi.spyOn(device.module, 'prepare').mockImplementation((options) => {
    requestToken = (options as { requestToken: string }).requestToken;
    return prepare(options);
  });
  await openSmallWindow();
  const askBack = (restoreRequestId: string) =>
    device.report('restore-ui-requested', { requestToken, restoreRequestId });
  askBack('a');
  askBack('a');
  expect(await told()).toBe('screen, completeRestoreUserInterface a true');
  askBack('b');
  // The player changes while the screen is still being brought back, so the answer turns to false
  // although the screen did come.
  show('other');
  expect(await told()).toMatch('completeRestoreUserInterface b false');
});

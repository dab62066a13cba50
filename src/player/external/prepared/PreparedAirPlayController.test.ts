/*
 * Runs the AirPlay controller against a scripted device and a small app player, both of which
 * write into one log. The tests compare that log as a string, so the order of calls is checked as
 * well as the calls themselves. Changes of stream go through show, and events of the device
 * through device.report. Each handoff gets a rising number, which shows which pause a later
 * restore belongs to.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ScriptedPreparation } from '../../../../tests/stage/ScriptedPreparation';
import type { VLPlayerKitExternalPlaybackHandoff } from '../../../native/playerKit';
import type { HandoffSnapshot } from './HandoffSnapshot';
import { type AirPlayPlayer, PreparedAirPlayController } from './PreparedAirPlayController';

let log: string[];
let device: ScriptedPreparation;
let controller: PreparedAirPlayController;
let player: AirPlayPlayer;
let unmount: () => void;

/**
 * Resolves in a later turn of the event loop, after the promise callbacks that are ready have run.
 */
const settle = () => new Promise(setImmediate);
async function told(): Promise<string> {
  await settle();
  // Splice empties the log, so an expectation sees only what has happened since the one before.
  return log.splice(0).join(', ');
}

function show(streamId: string | undefined, change: Partial<AirPlayPlayer> = {}): void {
  const sourceUrl = streamId && `http://tv.example/${streamId}.mkv`;
  player = { ...player, streamId, sourceUrl, ...change };
  controller.update(player);
}

const status = () => controller.published.get().state.status;

beforeEach(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  log = [];
  device = new ScriptedPreparation(log);
  controller = new PreparedAirPlayController(device.module);
  let generation = 0;
  const say = (what: string) => Promise.resolve(void log.push(what));
  player = {
    streamId: undefined,
    sourceUrl: undefined,
    logicalSessionRevision: 1,
    userAgent: null,
    // Reads player at the call, so a snapshot taken after show is of the new stream.
    getSnapshot: async () => {
      const { streamId, sourceUrl, logicalSessionRevision } = player;
      const snapshot = { streamId, sourceUrl, logicalSessionRevision, positionMs: 5000, paused: false };
      return snapshot as HandoffSnapshot;
    },
    // The first pause gives generation 1, the next 2; the log lines of restore and abandon repeat
    // that number.
    onPauseForHandoff: async () => {
      generation += 1;
      log.push(`app pauses ${generation}`);
      return { generation } as VLPlayerKitExternalPlaybackHandoff;
    },
    onRestore: ({ streamId, paused }, positionMs, handoff) =>
      say(
        `app goes on with ${streamId} at ${positionMs}${paused ? ', paused' : ''} after ${handoff.generation}`,
      ),
    onAbandonInline: (handoff) => say(`app leaves ${handoff.generation}`),
    // Drops the common start of the key: 'player.airplayPreparing' with 37 is logged as
    // 'Preparing37'.
    notify: (key, percent) => void log.push(key.replace('player.airplay', '') + (percent ?? '')),
  };
  // The player must be known before mount, which reads it at once.
  show('film');
  unmount = controller.mount();
  // Mounting without a session tells the device to stop whatever it still has.
  expect(await told()).toBe('stop all');
});
afterEach(() => {
  unmount();
  vi.restoreAllMocks();
});

/**
 * Leaves session s1 active with handoff 1 and an empty log.
 */
async function playOnTv(): Promise<void> {
  await controller.toggle();
  device.report('external-active');
  log.length = 0;
}

test('a film goes to the television and comes back where it stopped', async () => {
  await controller.toggle();
  const prepared = 'Preparing, app pauses 1, prepare http://tv.example/film.mkv 5000, Ready';
  expect(await told()).toBe(prepared);
  device.report('picker-visible');
  device.report('external-active', { absolutePositionMs: 6000 });
  expect(controller.published.get()).toMatchObject({
    state: { status: 'external-active', sessionId: 's1' },
    playback: { absolutePositionMs: 6000 },
    hasOwner: true,
  });
  // While the television plays, a toggle neither cancels nor starts, so it adds nothing to the log
  // below.
  await controller.toggle();
  await controller.setPaused(true);
  expect(await controller.seek(-1)).toBe(true);
  expect(await told()).toBe('pause s1, seek s1 0');

  device.report('external-ended', { resumePositionMs: 9000 });
  // The session is already ending, so this second report is ignored and 9000 stays the position.
  device.report('external-ended', { resumePositionMs: 9500 });
  expect(await told()).toBe('stop s1, app goes on with film at 9000, paused after 1');
  expect(controller.published.get()).toMatchObject({
    state: { status: 'idle' },
    hasOwner: false,
    playback: null,
  });
  expect(await controller.seek(1)).toBe(false);
});

test('progress is told once for every tenth, and only of the latest preparation', async () => {
  // The token holds the time of the request, so it is read from the options that reach the device.
  let requestToken = '';
  const { prepare } = device.module;
  vi.spyOn(device.module, 'prepare').mockImplementation((options) => {
    requestToken = (options as { requestToken: string }).requestToken;
    return prepare(options);
  });
  device.next.prepare = () => new Promise(() => {});
  void controller.toggle();
  await told();
  const report = (preparationProgress: number, token = requestToken) =>
    device.report('preparing', { preparationProgress, requestToken: token });
  // 37.9 is told as 37; 38 lies in the same tenth; 55 is news; NaN counts as 0, which is below
  // what was told; 250 is capped at 100.
  for (const progress of [37.9, 38, 55, Number.NaN, 250]) report(progress);
  // A token of another request is dropped, so the published progress stays at 100.
  report(10, 'film:0:0');
  expect(await told()).toBe('Preparing37, Preparing55, Preparing100');
  expect(controller.published.get().progress).toBe(100);
});

test('a second press cancels, and the app goes on', async () => {
  device.next.prepare = () => new Promise(() => {});
  void controller.toggle();
  await told();
  await controller.toggle();
  // The app goes on at 5000, the position of the snapshot, because the device never began to play.
  expect(await told()).toBe('stop all, app goes on with film at 5000 after 1, PreparationCancelled');
  expect([status(), controller.published.get().hasOwner]).toEqual(['idle', false]);
});

test('what the device prepares in vain is stopped', async () => {
  let finish!: (stream: object) => void;
  device.next.prepare = () =>
    new Promise((resolve) => {
      finish = resolve;
    });
  void controller.toggle();
  await told();
  await controller.toggle();
  await told();
  // The cancelled attempt learns its session only now and has to stop it itself; the app already
  // went on at the cancel.
  finish({ sessionId: 's1' });
  expect(await told()).toBe('stop s1');
});

// A known code picks its own notice, while a null code falls back to the general one.
test.each([
  [Object.assign(new Error('no'), { code: 'unsupported_hdr' }), 'HdrUnsupported'],
  [Object.assign(new Error('no'), { code: null }), 'PrepareFailed'],
])('a preparation that fails gives the player back: %o', async (error, notice) => {
  device.next.prepare = () => Promise.reject(error);
  await controller.toggle();
  expect(await told()).toMatch(`stop all, app goes on with film at 5000 after 1, ${notice}`);
  expect([status(), controller.published.get().hasOwner]).toEqual(['idle', false]);
});

test('a preparation that fails late takes nothing from the next one', async () => {
  let endFirst!: () => void;
  device.next.prepare = () => Promise.reject(new Error('no'));
  // Holds the first failure inside its stop, so that the second attempt begins before the first
  // has finished.
  device.next.stop = () =>
    new Promise<void>((resolve) => {
      endFirst = resolve;
    });
  void controller.toggle();
  await told();
  await controller.toggle();
  device.next.prepare = () => new Promise(() => {});
  void controller.toggle();
  await told();
  endFirst();
  await told();
  await controller.toggle();
  // Generation 2 shows that the late failure did not clear what the second attempt had given.
  expect(await told()).toBe('stop all, app goes on with film at 5000 after 2, PreparationCancelled');
});

test('another stream is prepared in place of the one before', async () => {
  device.next.prepare = () => new Promise(() => {});
  void controller.toggle();
  await told();
  // The film is not restored in the app, since it is no longer the stream on screen; preparation
  // starts afresh for the new one.
  show('other');
  expect(await told()).toBe(
    'stop all, Preparing, app pauses 2, prepare http://tv.example/other.mkv 5000, Ready',
  );
});

test('the television follows to another stream', async () => {
  await playOnTv();
  device.report('paused', { paused: true });
  show('other');
  // The device had reported a pause, but the new snapshot says playing, and the replacement
  // follows the snapshot.
  expect(await told()).toBe('app pauses 2, replace s1 http://tv.example/other.mkv playing');
  expect(status()).toBe('external-active');

  device.next.replace = () => Promise.reject(new Error('no'));
  show('third');
  // The app goes on with the new stream and the new handoff, as both were stored before the device
  // refused.
  expect(await told()).toBe(
    'app pauses 3, replace s1 http://tv.example/third.mkv playing, stop s1, ' +
      'app goes on with third at 5000 after 3, PrepareFailed',
  );
  show(undefined);
  expect(await told()).toBe('stop all');
});

test('a stream that changes while the television ends is the one that the app plays', async () => {
  await playOnTv();
  let finish!: () => void;
  device.next.stop = () =>
    new Promise<void>((resolve) => {
      finish = resolve;
    });
  device.report('failed', { reason: 'thermal_limit' });
  // The session is ending, so the change does not replace its source; the restore that follows
  // notices the other stream.
  show('other');
  finish();
  // Handoff 1 belongs to the film, so the app abandons it rather than restoring the film.
  expect(await told()).toBe('stop s1, app leaves 1, ThermalLimit');
});

test('a television that does not stop keeps the player until it does', async () => {
  await playOnTv();
  device.next.stop = () => Promise.reject(new Error('no'));
  device.report('external-ended');
  expect(await told()).toBe('stop s1, PrepareFailed');
  expect(controller.published.get().hasOwner).toBe(true);
  // The failed stop was forgotten, so the same report reaches the device again and this time
  // succeeds.
  device.report('external-ended');
  expect(await told()).toBe('stop s1, app goes on with film at 5000 after 1');
});

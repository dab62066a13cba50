/*
 * Runs the pinning, selection and fallback hooks together in one small React component and checks
 * how a stream passes from one player to the other. `update` renders the component with a changed
 * session, and `latest` holds what the hooks returned in the last render. The callbacks given to
 * the fallback hook write to `log`. The restart callback also sets the transient type, so a move
 * shows in `effectivePlayer` after the next render.
 */
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { androidTv } from '../../../tests/androidTv';
import { memoryKeyValueStore } from '../../../tests/memoryKeyValueStore';
import type { PlayerType } from '../../core/playerBackend/playerBackendTable';
import type { PlaybackStream } from '../../library/playback/PlaybackStream';
import { installNativeModules } from '../../native/nativeModules';

// Static imports are evaluated before this call, so the hooks come in by `await import` below,
// once the device facts and the stored pin of `home:pinned` are in place.
installNativeModules({
  deviceFacts: androidTv(),
  keyValueStore: memoryKeyValueStore({ 'vl.v4.settings.player-backend-pins': '{"home:pinned":"vlplayer"}' }),
});
const { usePlayerBackendFallback } = await import('./usePlayerBackendFallback');
const { usePlayerBackendPinning } = await import('./usePlayerBackendPinning');
const { usePlayerBackendSelection } = await import('./usePlayerBackendSelection');

const film = (id: string): PlaybackStream => ({
  id,
  name: 'Film',
  type: 'movie',
  url: `http://tv.example/${id}.mp4`,
  providerId: 'home',
});

interface Session {
  stream: PlaybackStream;
  revision: number;
  awaitsFirstFrame: boolean;
  platformOS: string;
  hasAppleSurface?: boolean;
}

/** The part of the player's session that has to do with back-ends. */
let session: Session;
let log: string[];
let latest: ReturnType<typeof useBackends>;
let root: ReturnType<typeof createRoot>;
/**
 * Stands in for the ref that the session keeps. The fallback hook counts on while id and address
 * stay the same, and starts at 1 when either changes.
 */
const errors = { current: { key: '', count: 0 } };

function useBackends({ stream, revision, awaitsFirstFrame, platformOS, hasAppleSurface = false }: Session) {
  const t = (key: string) => key;
  const device = { isTV: false, platformOS };
  const pinning = usePlayerBackendPinning({ ...device, currentStream: stream, streamKind: 'mp4', t });
  const selection = usePlayerBackendSelection({
    ...device,
    currentStreamUrl: stream.url,
    getPlayerTypeName: t,
    globalPlayerType: 'native',
    logicalSessionRevision: revision,
    pinnedPlayerType: pinning.pinnedPlayerType,
  });
  const fallback = usePlayerBackendFallback({
    ...device,
    ...selection,
    currentStream: stream,
    awaitsFirstFrame,
    hasAppleSurface,
    canSeek: true,
    pendingSeekTime: undefined,
    androidNativePlaybackErrorRef: errors,
    // The transient type outranks pin and setting, so this is enough to bring the other player up
    // in the next render.
    restartWithTransientPlayerType(type: PlayerType) {
      log.push(`restart on ${type}`);
      selection.setTransientPlayerType(type);
    },
    scheduleReconnect: (message) => log.push(`reconnect: ${message}`),
    setPlaybackFailed: () => log.push('failed'),
    showPlaybackError: (message) => log.push(`shown: ${message}`),
    showPlayerNotice: (text) => log.push(text),
    t,
  });
  return { ...pinning, ...selection, ...fallback };
}

function PlayerSession(props: Session) {
  latest = useBackends(props);
  return null;
}

/**
 * Fields that `change` does not name stay as the last call left them. `flushSync` renders before
 * it returns, so `latest` belongs to the new session when the next line reads it.
 */
function update(change: Partial<Session> = {}): void {
  session = { ...session, ...change };
  flushSync(() => root.render(<PlayerSession {...session} />));
}

/**
 * Reading empties the log, so each expectation sees just what has happened since the one before.
 */
const told = () => log.splice(0).join(', ');

beforeEach(() => {
  // With the timeouts faked, the wait for the first picture can be stepped through to the
  // millisecond.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  log = [];
  session = { stream: film('a'), revision: 1, awaitsFirstFrame: false, platformOS: 'android' };
  root = createRoot(document.createElement('div'));
  update();
});
afterEach(() => {
  root.unmount();
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test('a choice for one session neither lasts nor comes late', () => {
  // The setter of revision 1 is kept and called again in revision 2, where it must not replace the
  // choice made there.
  const setForFirst = latest.setTransientPlayerType;
  flushSync(() => setForFirst('vlplayer'));
  expect(latest.effectivePlayer).toBe('vlplayer');
  update({ revision: 2 });
  expect([latest.transientPlayerType, latest.effectivePlayer]).toEqual([null, 'native']);
  flushSync(() => latest.setTransientPlayerType('vlplayer'));
  flushSync(() => setForFirst('native'));
  expect(latest.effectivePlayer).toBe('vlplayer');
});

test('an item is pinned and let go', async () => {
  update({ stream: film('pinned') });
  // Storage answers asynchronously, so the pin may show only some time after the render.
  await vi.waitFor(() => expect(latest.effectivePlayer).toBe('vlplayer'));
  expect(latest.backendPinLabel).toBe('player.unpinBackend');
  flushSync(() => expect(latest.togglePlayerBackendPin()).toBeNull());
  expect([latest.effectivePlayer, latest.backendPinLabel]).toEqual(['native', 'player.pinVlplayer']);
  flushSync(() => expect(latest.togglePlayerBackendPin()).toBe('vlplayer'));
  expect(latest.effectivePlayer).toBe('vlplayer');

  // Nothing to keep a pin under.
  update({ stream: { ...film('b'), providerId: undefined } });
  // Without a provider no key can be built. Toggling then gives undefined, which differs from the
  // null of a pin let go.
  expect([latest.canPinPlayerBackend, latest.togglePlayerBackendPin()]).toEqual([false, undefined]);
});

test('without a picture for eight seconds the player kit takes over, once', () => {
  update({ awaitsFirstFrame: true });
  vi.advanceTimersByTime(7999);
  // The picture comes one millisecond before the limit and ends the wait. The next wait has the
  // full 8000 ms again, so 7999 more change nothing.
  update({ awaitsFirstFrame: false });
  vi.advanceTimersByTime(8000);
  update({ awaitsFirstFrame: true });
  vi.advanceTimersByTime(7999);
  expect(told()).toBe('');
  flushSync(() => vi.advanceTimersByTime(1));
  expect(told()).toBe('restart on vlplayer, player.nativeFirstFrameFallback');
  // The kit is the effective player now, so no new wait begins although `awaitsFirstFrame` is
  // still true.
  vi.advanceTimersByTime(60_000);
  expect(told()).toBe('');
});

test('an error starts the stream again, a second one moves it, and the kit keeps it', () => {
  const fail = (message: string) => flushSync(() => latest.handlePlaybackError(message));
  fail('timeout');
  expect(told()).toBe('reconnect: timeout');
  // The same item with a fresh address.
  update({ stream: { ...film('a'), url: 'http://tv.example/a.mp4?fresh' } });
  // The fresh address makes a new key, so this is error 1 again and not 2. An empty message is
  // replaced by a general text.
  fail('');
  expect(told()).toBe('reconnect: Playback error');
  // Error 2 under the same key, and a timeout is no absence: the stream moves.
  fail('timeout');
  expect(told()).toBe('restart on vlplayer, player.nativePlaybackFallback');
  // On the native player this error would move the stream at once. The kit has no further player
  // to pass it to here, so it reconnects.
  fail('Decoder init failed');
  expect(told()).toBe('reconnect: Decoder init failed');
});

test('what no player here can play fails at once', () => {
  // The kit is the effective player on iOS here, so the moves away from Android's native player do
  // not apply.
  update({ platformOS: 'ios' });
  const fail = (message: string) => {
    latest.handlePlaybackError(message);
    return told();
  };
  expect(fail('NativeUnsupportedVideo: 4K')).toBe('shown: NativeUnsupportedVideo: 4K, failed');
  expect(fail('AppleNativeUnsupported: DTS')).toBe('shown: DTS, failed');
  expect(fail('HLSUnsupported: SAMPLE-AES')).toBe('shown: HLSUnsupported: SAMPLE-AES, failed');
  // Prefixes are compared with their case, so this text is not recognised and the stream is tried
  // again.
  expect(fail('hlsunsupported: x')).toBe('reconnect: hlsunsupported: x');
});

test('an iPhone tries its own player once where its kit finds nothing to play', () => {
  const fail = (message: string) => {
    flushSync(() => latest.handlePlaybackError(message));
    return told();
  };
  const nothing = 'No audio or video data played';
  update({ platformOS: 'ios' });
  // Without an Apple surface there is no second player to try.
  expect(fail(nothing)).toBe(`reconnect: ${nothing}`);
  update({ hasAppleSurface: true });
  expect(fail('timeout')).toBe('reconnect: timeout');
  // Only the finding that there is nothing to play leads to the system player; the timeout before
  // it just reconnected.
  expect(fail(nothing)).toBe('restart on native, player.vlplayerNoDataFallback');
  expect(latest.effectivePlayer).toBe('native');
  update({ awaitsFirstFrame: true });
  // The limit for the first picture holds on Android alone.
  vi.advanceTimersByTime(8000);
  expect(told(), 'the first picture may take its time there').toBe('');
  expect(fail('AppleNativeUnsupported: DTS')).toBe('restart on vlplayer, player.airplayPrepareFailed');
  // The transient type is `vlplayer` after the way back, which tells the hook that the system
  // player has had its turn. Otherwise the stream could go back and forth without end.
  expect(fail(nothing)).toBe(`reconnect: ${nothing}`);
});

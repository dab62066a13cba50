/*
 * Covers the decisions behind the choice of a player without rendering anything: which choice
 * wins, what the list of players shows, how pins are keyed, read and saved, and which errors move
 * a stream to the player kit. The rules are checked as tables of input and outcome. The tests of
 * the pin store put a text into `keyValueStore` first, work through a new store, and read the
 * result back with `storedPins`.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { PlayerType } from '../../core/playerBackend/playerBackendTable';
import { keyValueStore } from '../../native/keyValueStore';
import {
  getAndroidNativeFallbackNoticeKey,
  shouldFallbackAndroidNativePlaybackToVlPlayerKit,
} from './androidNativeErrors';
import { PlayerBackendPinStore } from './PlayerBackendPinStore';
import { buildPlayerBackendPinStorageKey, resolvePinnedPlayerType } from './playerBackendPins';
import {
  buildPlayerEngineOptions,
  resolveActiveBackendSelection,
  resolveActivePlayerType,
  transientTypeForChosenEngine,
} from './resolveActiveBackendSelection';

const PINS_KEY = 'vl.v4.settings.player-backend-pins';
/**
 * Goes past the pin store to what is really written; a missing entry gives null.
 */
const storedPins = async () => JSON.parse((await keyValueStore.getItem(PINS_KEY)) ?? 'null');
const target = (providerItemId: string) => ({ streamId: '1', providerId: 'home', providerItemId });

afterEach(() => vi.restoreAllMocks());

type Choices = [transient: PlayerType | null, pinned: PlayerType | null, setting: PlayerType];

// Brackets mark the selected options. On iOS a setting of `native` still plays with `vlplayer`,
// the one option in the list. In the last row the session itself chose `native`, so that option is
// listed but not selected.
test.each<[device: string, Choices, player: PlayerType, options: string]>([
  ['android', [null, null, 'native'], 'native', '[native] vlplayer'],
  ['android', [null, 'vlplayer', 'native'], 'vlplayer', 'native [vlplayer]'],
  ['android', ['native', 'vlplayer', 'vlplayer'], 'native', '[native] vlplayer'],
  ['ios', [null, null, 'native'], 'vlplayer', '[vlplayer]'],
  // Only the session itself may bring up the system player of an iPhone.
  ['ios', ['native', null, 'vlplayer'], 'native', 'vlplayer'],
])('on %s %j play with %s', (platformOS, choices, player, shownOptions) => {
  const [transientPlayerType, pinnedPlayerType, globalPlayerType] = choices;
  const stream = { platformOS, isTV: false, playbackStreamKind: 'hls' as const };
  const selection = resolveActiveBackendSelection({
    ...stream,
    transientPlayerType,
    pinnedPlayerType,
    globalPlayerType,
  });
  expect(selection.effectivePlayer).toBe(player);
  const options = buildPlayerEngineOptions({ ...stream, ...selection, getPlayerTypeName: (type) => type });
  expect(options.map(({ label, selected }) => (selected ? `[${label}]` : label)).join(' ')).toBe(
    shownOptions,
  );
});

// A transient type is needed only where the pin names another player. Without a pin, or with the
// same one, null is enough.
test.each<[chosen: PlayerType, pinned: PlayerType | null, transient: PlayerType | null]>([
  ['native', 'vlplayer', 'native'],
  ['vlplayer', 'vlplayer', null],
  ['native', null, null],
])('%s chosen from the list plays, though the item is pinned to %s', (chosen, pinned, transient) => {
  const transientPlayerType = transientTypeForChosenEngine(chosen, pinned);
  expect(transientPlayerType).toBe(transient);
  // The chosen type is passed as the setting too, since a choice from the list becomes the
  // setting.
  const choices = { transientPlayerType, pinnedPlayerType: pinned, globalPlayerType: chosen };
  expect(resolveActivePlayerType(choices)).toBe(chosen);
});

// A blank provider id gives way to the trimmed name. The item id is `7` in the first row; the
// others fall back to the library key and then to the stream id. Without a provider there is no
// key.
test.each([
  [{ streamId: 's', providerId: ' ', providerName: ' Home ', providerItemId: '7' }, 'Home:7'],
  [{ streamId: 's', providerId: 'p', providerName: 'Home', libraryKey: 'movie:p:7' }, 'p:movie:p:7'],
  [{ streamId: 's', providerId: 'p' }, 'p:s'],
  [{ streamId: 's' }, null],
])('%j is pinned as %s', (item, key) => {
  expect(buildPlayerBackendPinStorageKey(item as Parameters<typeof buildPlayerBackendPinStorageKey>[0])).toBe(
    key,
  );
});

test('a pin counts only where its player can play', () => {
  const pinned = (type: string, ...switchablePlayerTypes: PlayerType[]) =>
    resolvePinnedPlayerType({
      pins: { 'home:a': type as PlayerType },
      target: target('a'),
      switchablePlayerTypes,
    });
  expect(pinned('vlplayer', 'native', 'vlplayer')).toBe('vlplayer');
  expect(pinned('native', 'native', 'vlplayer')).toBe('native');
  expect(pinned('vlplayer', 'native')).toBeNull();
  // A type that is not among the switchable ones, such as an unknown word from storage, counts as
  // no pin.
  expect(pinned('other', 'native', 'vlplayer')).toBeNull();
});

test('a pin that comes before the stored ones are read joins them', async () => {
  await keyValueStore.setItem(PINS_KEY, '{"home:a":"vlplayer","home:b":"vlplayer"}');
  const store = new PlayerBackendPinStore();
  const reading = store.load();
  // Both changes come while the read is still under way. Each is published before `setPin` first
  // waits, so `c` shows at once, while `a` is not there yet to be removed.
  const changes = [store.setPin(target('c'), 'vlplayer'), store.setPin(target('a'), null)];
  expect(store.published.get()).toEqual({ 'home:c': 'vlplayer' });
  await Promise.all([reading, ...changes]);
  // The changes were applied again to the stored pins: `a` has gone, `b` has stayed and `c` has
  // joined.
  expect(store.published.get()).toEqual({ 'home:b': 'vlplayer', 'home:c': 'vlplayer' });
  expect(await storedPins()).toEqual(store.published.get());
});

test('pins that could not be read are not written over', async () => {
  await keyValueStore.setItem(PINS_KEY, '{"home:a":"vlplayer"}');
  // Only the first read fails, so a later one can succeed.
  vi.spyOn(keyValueStore, 'getMany').mockRejectedValueOnce(new Error('disk'));
  const store = new PlayerBackendPinStore();
  await expect(store.load()).rejects.toThrow('disk');
  // The store has forgotten the failed read, so `setPin` reads anew before it saves. That is what
  // keeps `home:a`.
  await store.setPin(target('b'), 'vlplayer');
  expect(await storedPins()).toEqual({ 'home:a': 'vlplayer', 'home:b': 'vlplayer' });

  // Unlike a failed read, text that cannot be parsed counts as no pins, and the new pin replaces
  // it.
  await keyValueStore.setItem(PINS_KEY, 'no JSON');
  await new PlayerBackendPinStore().setPin(target('b'), 'vlplayer');
  expect(await storedPins()).toEqual({ 'home:b': 'vlplayer' });
});

// Decoder errors move the stream at the first error. `timeout` and HTTP 503 take two, and HTTP 404
// does not move it even at four.
test.each([
  ['MediaCodecAudioRenderer error', 1, 'player.nativeUnsupportedAudioFallback'],
  ['MediaCodecVideoRenderer error, format_supported=NO', 1, 'player.nativeUnsupportedVideoFallback'],
  ['NativeUnsupportedVideo: 3840x2160', 1, 'player.nativeUnsupportedVideoFallback'],
  ['Decoder init failed', 1, 'player.nativePlaybackFallback'],
  ['timeout', 2, 'player.nativePlaybackFallback'],
  ['timeout', 1, null],
  ['HTTP 503', 2, 'player.nativePlaybackFallback'],
  ['HTTP 404', 4, null],
  ['', 1, null],
])('%s, error %i, leads to the player kit: %s', (message, nativeErrorCount, notice) => {
  const facts = { platformOS: 'android', effectivePlayer: 'native', vlplayerAvailable: true } as const;
  const moves = (change: object) =>
    shouldFallbackAndroidNativePlaybackToVlPlayerKit({ ...facts, message, nativeErrorCount, ...change });
  expect(moves({})).toBe(notice !== null);
  if (notice) expect(getAndroidNativeFallbackNoticeKey(message)).toBe(notice);
  // Whatever the error, there is no move without the kit, nor when the stream is on the kit
  // already.
  expect(moves({ vlplayerAvailable: false }) || moves({ effectivePlayer: 'vlplayer' })).toBe(false);
});

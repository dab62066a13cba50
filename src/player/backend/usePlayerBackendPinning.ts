/*
 * Gives the player screen the pin of its current item and a way to switch it. One pin store lives
 * as long as the component; it is read after mounting, and each published change renders the hook
 * anew. Pins, item key and switchable players together give the pinned type, from which the label
 * follows. Until the stored pins have been read, an item shows only a pin set meanwhile.
 */
import { useEffect, useMemo, useState, useSyncExternalStore } from 'react';
import type { TranslationKey } from '../../core/i18n/resources';
import { logger } from '../../core/logging/logger';
import { getSwitchablePlayerTypesForStream } from '../../core/playerBackend/playerBackendSelection';
import type { PlayerType, StreamKind } from '../../core/playerBackend/playerBackendTable';
import type { PlaybackStream } from '../../library/playback/PlaybackStream';
import { PlayerBackendPinStore } from './PlayerBackendPinStore';
import {
  buildPlayerBackendPinStorageKey,
  buildPlayerBackendPinTarget,
  resolvePinnedPlayerType,
} from './playerBackendPins';

interface BackendPinningInput {
  currentStream: PlaybackStream | null | undefined;
  isTV: boolean;
  platformOS: string;
  streamKind: StreamKind;
  t(key: TranslationKey): string;
}

/** The player that people have pinned the current item to. */
export function usePlayerBackendPinning(input: BackendPinningInput) {
  const { currentStream, isTV, platformOS, streamKind, t } = input;
  // The store must stay the same between renders: it holds the subscription and the changes that
  // wait for the first read.
  const [store] = useState(() => new PlayerBackendPinStore());
  const pins = useSyncExternalStore(store.published.subscribe, store.published.get);
  useEffect(() => {
    // A failed read leaves the screen without stored pins, and the store tries again with the next
    // `setPin`.
    store.load().catch((error) => logger.warn('[PlayerScreen] Failed to load player backend pins', error));
  }, [store]);

  const target = useMemo(() => buildPlayerBackendPinTarget(currentStream), [currentStream]);
  const switchablePlayerTypes = useMemo(
    () => getSwitchablePlayerTypesForStream(platformOS, isTV, streamKind),
    [platformOS, isTV, streamKind],
  );
  const pinnedPlayerType = resolvePinnedPlayerType({ pins, target, switchablePlayerTypes });
  // A pin to `native` does not count here, so toggling such an item pins it to `vlplayer`.
  const isPlayerBackendPinned = pinnedPlayerType === 'vlplayer';
  const canPinPlayerBackend =
    platformOS === 'android' &&
    switchablePlayerTypes.length > 1 &&
    buildPlayerBackendPinStorageKey(target) !== null;

  /** What the item is pinned to now: null is nothing, and nothing at all comes back when it cannot be pinned. */
  function togglePlayerBackendPin(): PlayerType | null | undefined {
    if (!canPinPlayerBackend || !target) return;
    const type = isPlayerBackendPinned ? null : 'vlplayer';
    // Nobody waits for the write. The store publishes the change first, so the label turns at
    // once, and if saving fails the pin still holds in memory.
    store
      .setPin(target, type)
      .catch((error) => logger.warn('[PlayerScreen] Failed to save player backend pin', error));
    return type;
  }

  return {
    pinnedPlayerType,
    isPlayerBackendPinned,
    canPinPlayerBackend,
    backendPinLabel: t(isPlayerBackendPinned ? 'player.unpinBackend' : 'player.pinVlplayer'),
    togglePlayerBackendPin,
  };
}

/*
 * Keeps the rules for the map of pinned players: how an item gets its key, how a pin is looked up
 * or changed, and how the map is read and written. A stream becomes a target and the target a key,
 * and lookup and change both go through that key. Changing a pin returns a map and leaves the
 * given one as it was.
 */
import type { PlayerType } from '../../core/playerBackend/playerBackendTable';
import { getJsonItem, setJsonItem } from '../../core/storage/asyncStorage';
import { PLAYER_BACKEND_PINS_STORAGE_KEY } from '../../core/storage/storageKeys';
import type { PlaybackStream } from '../../library/playback/PlaybackStream';

/** The player of single items, by their keys. */
export type PlayerBackendPins = Readonly<Record<string, PlayerType>>;

export interface PlayerBackendPinTarget
  extends Pick<PlaybackStream, 'providerId' | 'providerName' | 'providerItemId' | 'libraryKey'> {
  streamId: string;
}

export function buildPlayerBackendPinTarget(
  stream: PlaybackStream | null | undefined,
): PlayerBackendPinTarget | null {
  // Without an id there would be no last resort for the item's part of the key.
  if (!stream?.id) return null;
  const { id: streamId, providerId, providerName, providerItemId, libraryKey } = stream;
  return { streamId, providerId, providerName, providerItemId, libraryKey };
}

/** Ids come from providers too, and some of those send numbers. */
const firstText = (...values: unknown[]): string | undefined =>
  values.map((value) => String(value ?? '').trim()).find((text) => text !== '');

/** A past programme has its channel's ids, so both share one pin. */
export function buildPlayerBackendPinStorageKey(target: PlayerBackendPinTarget | null): string | null {
  const provider = firstText(target?.providerId, target?.providerName);
  const item = firstText(target?.providerItemId, target?.libraryKey, target?.streamId);
  // Item ids need only be unique within a provider, so a key takes both parts.
  return provider && item ? `${provider}:${item}` : null;
}

export function resolvePinnedPlayerType(input: {
  pins: PlayerBackendPins;
  target: PlayerBackendPinTarget | null;
  switchablePlayerTypes: readonly PlayerType[];
}): PlayerType | null {
  const key = buildPlayerBackendPinStorageKey(input.target);
  const pinned = key && input.pins[key];
  // Searching the allowed types, instead of returning `pinned`, also drops unknown words from
  // storage and the null of a missing key.
  return input.switchablePlayerTypes.find((type) => type === pinned) ?? null;
}

/** Without a type the pin goes. */
export function setPlayerBackendPin(
  pins: PlayerBackendPins,
  target: PlayerBackendPinTarget | null,
  type: PlayerType | null,
): PlayerBackendPins {
  const key = buildPlayerBackendPinStorageKey(target);
  if (!key) return pins;
  const { [key]: _previous, ...others } = pins;
  return type ? { ...others, [key]: type } : others;
}

export async function loadPlayerBackendPins(): Promise<PlayerBackendPins> {
  // No entry means no pins. A failed read rejects instead, so that callers do not take it for an
  // empty map and save over it.
  return (await getJsonItem<PlayerBackendPins>(PLAYER_BACKEND_PINS_STORAGE_KEY)) ?? {};
}

export function savePlayerBackendPins(pins: PlayerBackendPins): Promise<void> {
  return setJsonItem(PLAYER_BACKEND_PINS_STORAGE_KEY, pins);
}

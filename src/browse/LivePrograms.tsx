import { createContext, type ReactNode, useContext, useEffect, useMemo, useState } from 'react';
import { followClock } from '../core/timing/followClock';
import type { CollectionItem } from '../library/collectionTypes';
import type { LibraryChannel } from '../library/libraryTypes';
import { clock } from '../native/clock';
import { useIPTVEpgLibrary, useIPTVLibraryAccess } from '../state';
import { type FavoriteEpgInfo, resolveFavoriteEpgInfo } from './favoriteEpgInfo';

/** A tile of something that people keep or have watched. */
export interface CollectionTile {
  key: string;
  item: CollectionItem;
}

const LiveProgramsContext = createContext<ReadonlyMap<string, FavoriteEpgInfo | null>>(new Map());

/** What is on now and next on the channel of a tile. */
export const useLiveProgram = (tileKey: string): FavoriteEpgInfo | null =>
  useContext(LiveProgramsContext).get(tileKey) ?? null;

/** Names the channel as well: a tile whose channel is another one now must not show the old one's programme. */
const lookupKeyOf = ({ key, item }: CollectionTile) => `${key}:${item.providerId}:${item.providerItemId}`;

/** By itself: the guide changes often, and only the tiles of channels follow it. */
export function LivePrograms(props: { tiles: readonly CollectionTile[]; children: ReactNode }) {
  const { epg } = useIPTVEpgLibrary();
  const tiles = props.tiles.filter(({ item }) => item.type === 'live');
  const signature = tiles.map(lookupKeyOf).join('|');
  const channels = useChannels(tiles, signature);
  const nowMs = useMinute(signature);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the signature stands for the tiles
  const programs = useMemo(() => {
    const infoOf = (tile: CollectionTile) =>
      resolveFavoriteEpgInfo({ favorite: tile.item, channel: channels.get(lookupKeyOf(tile)), epg, nowMs });
    return new Map(tiles.map((tile) => [tile.key, infoOf(tile)]));
  }, [signature, channels, epg, nowMs]);
  return <LiveProgramsContext value={programs}>{props.children}</LiveProgramsContext>;
}

/** The guide knows many channels by names that only the library's own record holds, which may come after the tile. */
function useChannels(tiles: readonly CollectionTile[], signature: string) {
  const { getChannelById, catalogRevision } = useIPTVLibraryAccess();
  const [channels, setChannels] = useState<ReadonlyMap<string, LibraryChannel | null>>(new Map());
  // biome-ignore lint/correctness/useExhaustiveDependencies: the signature stands for the tiles
  useEffect(() => {
    if (!signature) return;
    let isLatest = true;
    const lookUp = async (tile: CollectionTile) => {
      const channel = await getChannelById(tile.item.id, tile.item.providerId).catch(() => null);
      return [lookupKeyOf(tile), channel] as const;
    };
    void Promise.all(tiles.map(lookUp)).then((found) => {
      if (isLatest) setChannels(new Map(found));
    });
    return () => {
      isLatest = false;
    };
  }, [signature, catalogRevision, getChannelById]);
  return channels;
}

/** Stands still while no channel is shown. */
function useMinute(signature: string): number {
  const [now, setNow] = useState(clock.now);
  useEffect(() => {
    if (!signature) return;
    const tick = () => setNow(clock.now());
    tick();
    return followClock(tick);
  }, [signature]);
  return now;
}

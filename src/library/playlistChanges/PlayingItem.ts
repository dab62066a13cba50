import { getRawProviderItemId } from '../keys/itemIdentity';
import type { M3UIdentityAlias } from '../libraryTypes';
import type { PlaybackStream } from '../playback/PlaybackStream';
import { readRecordingId } from '../playback/readRecordingId';
import { IdentityMoves } from './IdentityMoves';
import { listItemAliases, type PlaylistChange } from './PlaylistChange';

/**
 * What plays keeps its ids until it ends, also when a load gives the items of its playlist new ones meanwhile. Without
 * these moves its place in the film would be kept for nobody, and no key would lead to the next channel.
 */
export class PlayingItem {
  #aliases: M3UIdentityAlias[] = [];
  moves = new IdentityMoves([]);

  /** A long list has an alias for each of its items: only those of the stream stay in memory. */
  follow(stream: PlaybackStream | null, changes: readonly PlaylistChange[]): void {
    if (!stream) return;
    const known = new Set(this.#aliases.map(({ newItemId }) => newItemId));
    for (const id of [stream.id, stream.libraryKey, stream.seriesId, stream.episodeId]) {
      const itemId = getRawProviderItemId({ id });
      known.add(readRecordingId(itemId)?.channelId ?? itemId);
    }
    const ofStream = listItemAliases(changes).filter(({ oldItemId }) => known.has(oldItemId));
    this.#aliases = [...this.#aliases, ...ofStream];
    this.moves = new IdentityMoves(this.#aliases);
  }
}

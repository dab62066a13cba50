import { logger } from '../../core/logging/logger';
import type { StreamKind } from '../../core/playerBackend/playerBackendTable';
import type { CastClient } from '../../native/castSender';

/** What a receiver can be told of a stream; it plays no other kinds. */
export const CAST_CONTENT_TYPES: Partial<Record<StreamKind, string>> = {
  hls: 'application/x-mpegURL',
  mp4: 'video/mp4',
  ts: 'video/mp2t',
};

export interface CastStream {
  url: string;
  contentType: string;
  isLive: boolean;
  title: string;
}

/** Loads each stream once on each receiver. Another title alone is no reason to begin again. */
export class CastLoader {
  #client: CastClient | null = null;
  #loadedKey = '';

  async load(client: CastClient | null, stream: CastStream, onStarted: () => void): Promise<void> {
    const streamType = stream.isLive ? 'live' : 'buffered';
    const key = [stream.url, stream.contentType, streamType].join('|');
    const isLoaded = client === this.#client && key === this.#loadedKey;
    this.#client = client;
    this.#loadedKey = client ? key : '';
    if (!client || isLoaded) return;
    // People may have zapped on meanwhile, or taken the receiver away.
    const isCurrent = () => client === this.#client && key === this.#loadedKey;
    try {
      await client.load({
        autoplay: true,
        contentUrl: stream.url,
        contentType: stream.contentType,
        streamType,
        metadata: { type: 'generic', title: stream.title },
      });
    } catch (error) {
      if (isCurrent()) this.#loadedKey = '';
      logger.warn('[CastRouteButton] Failed to load media on Cast receiver:', error);
      return;
    }
    if (isCurrent()) onStarted();
  }
}

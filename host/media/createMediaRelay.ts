import type { IncomingMessage, ServerResponse } from 'node:http';
import type { MediaRelay } from '../../src/native/mediaRelay';
import { answerPlayer } from './answerPlayer';
import { ConverterDoor } from './ConverterDoor';
import { MediaError } from './MediaError';
import { ProviderMemory } from './ProviderMemory';
import { RelayedSource } from './RelayedSource';
import type { RelaySources } from './RelaySource';

export const MEDIA_FOLDER = '/media';

/** Channels that start on demand keep silent for twenty seconds before their first picture. */
const OPENING_MS = 25_000;
/** Nobody waits so long a second time. */
const LONG_WAIT_MS = 15_000;
const TELL_MS = 5000;

export interface MediaRelayService extends RelaySources {
  /** For one page: whatever it has opened ends when it goes. */
  forPage(gone: AbortSignal): MediaRelay;
  /** Answers below `MEDIA_FOLDER`. */
  answer(request: IncomingMessage, response: ServerResponse): Promise<void>;
  close(): Promise<void>;
}

/** Fetches what providers send for players that can neither send its headers nor be trusted with its addresses. */
export function createMediaRelay(): MediaRelayService {
  const sources = new Map<string, RelayedSource>();
  const door = new ConverterDoor();
  const memory = new ProviderMemory();

  function end(id: string): void {
    sources.get(id)?.end();
    sources.delete(id);
  }

  return {
    forPage(gone) {
      const own = new Set<string>();
      const listeners = new Set<() => void>();
      const close = (id: string) => {
        if (own.delete(id)) end(id);
      };
      gone.addEventListener('abort', () => own.forEach(close));
      return {
        async open(id, asked) {
          gone.throwIfAborted();
          const source = new RelayedSource(asked, door, memory);
          sources.set(id, source);
          own.add(id);
          const stop = () => close(id);
          const timer = setTimeout(stop, OPENING_MS);
          const news = setInterval(() => {
            for (const run of [...listeners]) run();
          }, TELL_MS);
          let isLate = false;
          const patience = setTimeout(() => {
            isLate = true;
          }, LONG_WAIT_MS);
          // Its beginning and its end may take a connection each.
          const stopListening = memory.closed.onLetIn(() => {
            timer.refresh();
            patience.refresh();
          });
          try {
            const media = await source.open(id, `${MEDIA_FOLDER}/${id}/`);
            if (own.has(id)) return media;
            throw new MediaError('unreachable');
          } catch (error) {
            stop();
            gone.throwIfAborted();
            if (isLate) throw new MediaError('late');
            throw error instanceof MediaError ? error : new MediaError('unreachable');
          } finally {
            stopListening();
            clearTimeout(timer);
            clearTimeout(patience);
            clearInterval(news);
          }
        },
        async describe(id) {
          const source = sources.get(id);
          if (!source) throw new MediaError('noMedia');
          return source.describe();
        },
        noteFirstFrame: async (id) => sources.get(id)?.noteFirstFrame(),
        isWaiting: async (id) => sources.get(id)?.isWaiting ?? true,
        lastFailure: async (id) => sources.get(id)?.failures.last ?? null,
        close: async (id) => close(id),
        subscribe(run) {
          const offLetIn = memory.closed.onLetIn(run);
          listeners.add(run);
          const off = () => {
            gone.removeEventListener('abort', off);
            offLetIn();
            listeners.delete(run);
          };
          gone.addEventListener('abort', off);
          return off;
        },
      };
    },

    async answer(request, response) {
      const folder = /^\/media\/([\w-]+)\//.exec(request.url ?? '');
      const source = sources.get(folder?.[1] ?? '');
      if (folder && source) await answerPlayer(source, folder[0], request, response);
      else response.writeHead(404).end();
    },

    source: (id) => sources.get(id),

    async close() {
      for (const id of sources.keys()) end(id);
      await door.close();
    },
  };
}

import { getProviderUserAgent } from '../core/http/providerUserAgent';
import { translationService } from '../core/i18n/translationService';
import { logger } from '../core/logging/logger';
import { clearProviderCacheFiles } from '../core/storage/clearProviderPersistence';
import {
  initializeProviderLibraryDatabase,
  PROVIDER_LIBRARY_DATABASE_NAME,
} from '../library/catalogue/providerLibraryDatabase';
import { cancelOpenProviderLibraryImports } from '../library/catalogue/providerLibraryMaintenance';
import { dropUnfinishedEpgImports, getEpgDatabase } from '../library/guide/epgDatabase';
import { inGuideTurn } from '../library/guide/guideWriteTurns';
import { clock } from '../native/clock';
import type { Off } from '../native/off';
import type { ScriptThreads } from '../native/scriptThreads';
import { latestSessions, shareSignIns, takeOverSession } from '../providers/stalker/portalSessions';
import type { ImportNews, ImportSettings, ImportsScript } from './importsScript';

/** A guide follows its library, and the next provider the one before. */
const IDLE_MS = 10_000;
/** Long enough for a thread that is just signing in. */
const SIGN_IN_PATIENCE_MS = 500;

/** Rows, tables and files of a thread that was killed, for a time at which none is at work. */
async function removeRemains(): Promise<void> {
  const warn = (error: unknown) =>
    logger.warn('[Imports] Some of a broken import is left until the next', error);
  // Only what was begun before goes: the next thread need not wait until whoever writes into the library is done.
  cancelOpenProviderLibraryImports().catch(warn);
  await Promise.all([dropUnfinishedEpgImports().catch(warn), clearProviderCacheFiles().catch(warn)]);
}

/** Only the page brings the databases up to date. */
async function prepareDatabases(): Promise<void> {
  await Promise.all([initializeProviderLibraryDatabase(), getEpgDatabase()]);
  await removeRemains();
}

type RunningScript = ImportsScript & { close(): Promise<void> };

/** A load as the page wants it. */
export interface WantedLoad {
  signal?: AbortSignal;
  /** False once the load may neither write nor publish. */
  isWanted?(): boolean;
}

/** The one thread that brings libraries and guides in. It runs while there is something to load. */
export class ImportThread {
  readonly #threads: ScriptThreads;
  readonly #idleMs: number;
  readonly #running = new Map<AbortController, WantedLoad>();
  #script: Promise<RunningScript> | undefined;
  #stopIdle: Off | undefined;

  constructor(threads: ScriptThreads, idleMs = IDLE_MS) {
    this.#threads = threads;
    this.#idleMs = idleMs;
  }

  async run<T>(
    wanted: WantedLoad,
    load: (script: ImportsScript, settings: ImportSettings, signal: AbortSignal) => Promise<T>,
  ): Promise<T> {
    const stop = new AbortController();
    const follow = () => stop.abort(wanted.signal?.reason);
    if (wanted.signal?.aborted) follow();
    wanted.signal?.addEventListener('abort', follow, { once: true });
    this.#running.set(stop, wanted);
    this.#stopIdle?.();
    try {
      const script = await this.#start();
      stop.signal.throwIfAborted();
      const settings = { language: translationService.language, userAgent: getProviderUserAgent() };
      return await load(script, settings, stop.signal);
    } finally {
      wanted.signal?.removeEventListener('abort', follow);
      this.#running.delete(stop);
      if (this.#running.size === 0) this.#stopIdle = clock.setTimer(this.#end, this.#idleMs);
    }
  }

  readonly #end = () => {
    const script = this.#script;
    this.#script = undefined;
    shareSignIns(undefined);
    // It may have ended by itself.
    script?.then((ending) => ending.whenDone().then(ending.close)).catch(() => {});
  };

  #start(): Promise<RunningScript> {
    if (this.#script) return this.#script;
    const ended = () => {
      if (this.#script !== script) return;
      this.#script = undefined;
      shareSignIns(undefined);
      void removeRemains();
    };
    const script = this.#startScript(ended);
    script.catch(ended);
    this.#script = script;
    return script;
  }

  async #startScript(onEnd: () => void): Promise<RunningScript> {
    // It takes a moment to load, and leaves the databases alone until it is attached.
    const starting = this.#threads.start<ImportsScript>('imports');
    const ready = prepareDatabases();
    // The next load starts another.
    ready.catch(async () => (await starting).close()).catch(() => {});
    const [script] = await Promise.all([starting, ready]);
    shareSignIns({
      tell: (key, session) => void script.takeOverSession(key, session).catch(() => {}),
      patienceMs: SIGN_IN_PATIENCE_MS,
    });
    script
      .attach(latestSessions(), (kind, ...news) => {
        if (kind === 'turn') this.#giveTurn(script, ...(news as ImportNews['turn']));
        else if (kind === 'signIn') takeOverSession(...(news as ImportNews['signIn']));
        else {
          const [level, values] = news as ImportNews['log'];
          logger[level](...values);
        }
      })
      .catch(onEnd);
    return script;
  }

  /** While the script writes, nobody here does. A load that nobody wants any more hears of it before it writes. */
  #giveTurn(script: ImportsScript, database: string, id: number): void {
    const run = async () => {
      for (const [stop, { isWanted }] of this.#running) if (isWanted?.() === false) stop.abort();
      await script.runTurn(id);
    };
    const turn =
      database === PROVIDER_LIBRARY_DATABASE_NAME
        ? initializeProviderLibraryDatabase().then((db) => db.exclusive(run))
        : inGuideTurn(run);
    // The script has ended: with it went whoever waited.
    turn.catch(() => {});
  }
}

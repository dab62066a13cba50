import type { EpgLoadOptions, EpgLoadResult } from '../epg/load/epgLoadTypes';
import type { loadM3ULibrary } from '../providers/m3u/loadM3ULibrary';
import type { loadStalkerLibrary } from '../providers/stalker/loadStalkerLibrary';
import type { StalkerSession } from '../providers/stalker/portalSessions';
import type { loadXtreamLibrary } from '../providers/xtream/loadXtreamLibrary';

/** What a load takes from the page besides its own options. */
export interface ImportSettings {
  language: string;
  userAgent: string;
}

/** What the script tells the page, for as long as both are there. */
export interface ImportNews {
  /** Somebody wants to write into the database, and waits for `runTurn` with this number. */
  turn: [database: string, id: number];
  signIn: [key: string, session: StalkerSession];
  log: [level: 'warn' | 'error', values: unknown[]];
}

export type TellNews = <Kind extends keyof ImportNews>(kind: Kind, ...news: ImportNews[Kind]) => void;

type M3ULoad = typeof loadM3ULibrary;
type StalkerLoad = typeof loadStalkerLibrary;
type XtreamLoad = typeof loadXtreamLibrary;

/** A guide load as plain data. */
export interface EpgRequest
  extends Omit<
    EpgLoadOptions,
    | 'shouldContinue'
    | 'batchInflightRequests'
    | 'isXtreamBatchUnsupportedProfile'
    | 'markXtreamBatchUnsupportedProfile'
  > {
  isBatchUnsupported: boolean;
  markBatchUnsupported(): void;
}

export interface ImportedEpg {
  result: EpgLoadResult;
  /** The result's `afterApply`, to be run by `followUp`. */
  hasFollowUp: boolean;
}

/** The script that brings libraries and guides in, as the page calls it. */
export interface ImportsScript {
  /** Completes never: `tell` is called as long as the script runs. */
  attach(sessions: [key: string, session: StalkerSession][], tell: TellNews): Promise<never>;
  runTurn(id: number): Promise<void>;
  takeOverSession(key: string, session: StalkerSession): Promise<void>;
  loadM3ULibrary(settings: ImportSettings, ...load: Parameters<M3ULoad>): ReturnType<M3ULoad>;
  loadXtreamLibrary(settings: ImportSettings, ...load: Parameters<XtreamLoad>): ReturnType<XtreamLoad>;
  loadStalkerLibrary(
    settings: ImportSettings,
    ...load: Parameters<StalkerLoad>
  ): Promise<{ result: Awaited<ReturnType<StalkerLoad>>; commands: [key: string, command: string][] }>;
  loadIptvEpg(settings: ImportSettings, request: EpgRequest): Promise<ImportedEpg>;
  /** Of the last guide that was loaded. */
  followUp(signal: AbortSignal): Promise<void>;
  /** Also loads that were stopped have come to their end: they still remove what they had brought. */
  whenDone(): Promise<void>;
}

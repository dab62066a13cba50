import type { LibraryChannel, LibraryMovie, LibrarySeries } from '../../library/libraryTypes';
import { clock } from '../../native/clock';
import type { LibraryLoadCounts } from '../libraryLoadTypes';
import { parseExtinfLine } from './parseExtinfLine';
import { type Identified, M3UPlaylistItems, type M3USeriesEpisodeEntry } from './playlistItems';
import { SharedNames } from './SharedNames';
import { createSeriesRecord, SeriesCollector } from './seriesCollector';

const DEFAULT_BATCH_SIZE = 500;
const MAX_BATCH_SIZE = 5000;
/** Between two pauses in which keys and drawing get their turn. With more of them, garbage is collected more often. */
const LINES_PER_PAUSE = 4_000;

type BatchHandler<T> = (batch: T[]) => Promise<unknown> | undefined;

export interface M3UBatchOptions {
  batchSize?: number;
  /** Keeps whole series in memory and hands them over at the end; otherwise episodes go out as they come. */
  materializeSeries?: boolean;
  /** Learns which names are shared. */
  sharedNames?: SharedNames;
  /** Hands over the channels that share their "tvg-name", and no others. */
  sharedNamesOnly?: boolean;
  shouldContinue?(): boolean;
  onChannelsBatch?: BatchHandler<LibraryChannel & Identified>;
  onMoviesBatch?: BatchHandler<LibraryMovie & Identified>;
  onSeriesBatch?: BatchHandler<LibrarySeries & Identified>;
  onSeriesEpisodesBatch?: BatchHandler<M3USeriesEpisodeEntry>;
}

function readBatchSize(size: number | undefined): number {
  if (size === undefined || !Number.isFinite(size)) return DEFAULT_BATCH_SIZE;
  return Math.min(MAX_BATCH_SIZE, Math.max(1, Math.trunc(size)));
}

/** Collects records and hands them over when there are enough. */
class Batch<T> {
  #records: T[] = [];
  readonly #size;
  readonly #handler;

  constructor(size: number, handler: BatchHandler<T> | undefined) {
    this.#size = size;
    this.#handler = handler;
  }

  /** Waits for the hand-over when the record filled the batch. */
  add(record: T): Promise<unknown> | undefined {
    this.#records.push(record);
    return this.#records.length >= this.#size ? this.flush() : undefined;
  }

  flush(): Promise<unknown> | undefined {
    if (this.#records.length === 0) return undefined;
    const full = this.#records;
    this.#records = [];
    return this.#handler?.(full);
  }
}

/** Episodes without a number follow the highest one that their season has had so far. */
class HighestEpisodes {
  readonly #highest = new Map<string, number>();

  nextEpisode(seriesId: string, seasonNumber: number): number {
    return (this.#highest.get(`${seriesId}/${seasonNumber}`) ?? 0) + 1;
  }

  note({ seriesId, seasonNumber, episode }: M3USeriesEpisodeEntry): void {
    const key = `${seriesId}/${seasonNumber}`;
    this.#highest.set(key, Math.max(this.#highest.get(key) ?? 0, episode.episodeNumber));
  }
}

export async function parseM3UFromLinesBatched(
  lines: AsyncIterable<string> | Iterable<string>,
  options: M3UBatchOptions = {},
): Promise<LibraryLoadCounts> {
  const size = readBatchSize(options.batchSize);
  const channels = new Batch(size, options.onChannelsBatch);
  const movies = new Batch(size, options.onMoviesBatch);
  const series = new Batch(size, options.onSeriesBatch);
  const episodes = new Batch(size, options.onSeriesEpisodesBatch);
  const collector = options.materializeSeries === false ? null : new SeriesCollector();
  const highest = new HighestEpisodes();
  const seriesIds = new Set<string>();
  const numbering = collector ?? highest;
  const { sharedNames = new SharedNames() } = options;
  const items = new M3UPlaylistItems(
    (seriesId, season) => numbering.nextEpisode(seriesId, season),
    sharedNames,
  );
  const throwIfStopped = () => {
    if (options.shouldContinue && !options.shouldContinue()) throw new Error('M3U import cancelled');
  };

  let lineNumber = 0;
  for await (const line of lines) {
    throwIfStopped();
    lineNumber += 1;
    const item = items.takeLine(line);
    // Most lines fill no batch, and waiting for nothing half a million times costs more than the parsing.
    let handOver: Promise<unknown> | undefined;
    if (item?.kind === 'channel') {
      if (item.sharesTvgName || !options.sharedNamesOnly) handOver = channels.add(item.channel);
    } else if (item?.kind === 'movie') handOver = movies.add(item.movie);
    else if (item && collector) collector.add(item.entry);
    else if (item) {
      const { entry } = item;
      highest.note(entry);
      if (!seriesIds.has(entry.seriesId)) {
        const record = createSeriesRecord(entry, seriesIds.size);
        seriesIds.add(entry.seriesId);
        await series.add(record);
      }
      handOver = episodes.add(entry);
    }
    if (handOver) await handOver;
    if (lineNumber % LINES_PER_PAUSE === 0) await clock.yieldToUi();
  }

  await channels.flush();
  await movies.flush();
  if (collector) {
    const finished = collector.finish();
    for (let start = 0; start < finished.length; start += size) {
      throwIfStopped();
      await options.onSeriesBatch?.(finished.slice(start, start + size));
    }
    return { channels: items.channelCount, movies: items.movieCount, series: finished.length };
  }
  await series.flush();
  await episodes.flush();
  return { channels: items.channelCount, movies: items.movieCount, series: seriesIds.size };
}

const cutLines = (text: string) => text.split(/[\r\n]+/);

/** The whole playlist at once, without the provider's order. */
export function parseM3UFromString(text: string): {
  channels: LibraryChannel[];
  movies: LibraryMovie[];
  series: LibrarySeries[];
} {
  const channels: LibraryChannel[] = [];
  const movies: LibraryMovie[] = [];
  const collector = new SeriesCollector();
  const lines = cutLines(text);
  const sharedNames = new SharedNames();
  for (const line of lines) {
    const info = parseExtinfLine(line.trim());
    if (info) sharedNames.take(info);
  }
  const items = new M3UPlaylistItems(
    (seriesId, season) => collector.nextEpisode(seriesId, season),
    sharedNames,
  );
  const withoutOrder = <T extends { providerOrder?: number }>({ providerOrder: _, ...record }: T) => record;
  for (const line of lines) {
    const item = items.takeLine(line);
    if (item?.kind === 'channel') channels.push(withoutOrder(item.channel));
    else if (item?.kind === 'movie') movies.push(withoutOrder(item.movie));
    else if (item) collector.add(item.entry);
  }
  return { channels, movies, series: collector.finish().map(withoutOrder) };
}

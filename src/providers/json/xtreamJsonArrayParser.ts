/*
 * Parses a JSON list of objects while it arrives and hands the mapped records on in batches. A
 * piece is decoded, cut into whole object texts by the extractor, parsed in groups and mapped, and
 * the records gather in MappedBatches until a batch is full. Decoder and extractor keep what is
 * unfinished between pieces, so pieces must come in order, one at a time, with finish last.
 */
import { clock } from '../../native/clock';
import { createJsonArrayObjectExtractor } from './jsonArrayObjectExtractor';

/**
 * A group is parsed without a pause, so these two limits bound the work between two checks of
 * shouldContinue.
 */
const GROUP_OBJECTS = 1000;
const GROUP_CHARACTERS = 1_048_576;
const DEFAULT_BATCH_SIZE = 1000;
const MAX_BATCH_SIZE = 5000;
/** How long the mapping may hold up keys and drawing. */
const HOLD_ITEMS = 1000;
const HOLD_MS = 16;
const REPORT_EVERY_MS = 500;

export interface XtreamJsonParseProgress {
  bytesRead: number;
  /** 0 when unknown. */
  totalBytes: number;
  itemsParsed: number;
}

export interface XtreamJsonParseSummary extends XtreamJsonParseProgress {
  itemsEmitted: number;
}

/** Gives nothing for a value that is to be skipped. */
export type MapJsonItem<T> = (value: unknown, index: number) => T | null | undefined;

export interface XtreamJsonParseOptions<T> {
  totalBytes?: number;
  mapItem: MapJsonItem<T>;
  shouldContinue?(): boolean;
  onProgress?(progress: XtreamJsonParseProgress): void;
}

export interface XtreamJsonBatchOptions<T> extends XtreamJsonParseOptions<T> {
  batchSize?: number;
  onBatch(records: T[]): Promise<unknown>;
}

/** Each call ends when all that it released is parsed, mapped and written. Feed one piece at a time. */
export interface XtreamJsonArrayParser<R> {
  pushBytes(bytes: Uint8Array): Promise<void>;
  pushText(text: string): Promise<void>;
  finish(): Promise<R>;
}

export function throwIfStopped(shouldContinue: (() => boolean) | undefined): void {
  if (shouldContinue && !shouldContinue()) throw new Error('Xtream JSON import cancelled');
}

/** Maps values one by one, hands the records on in full batches and lets other work run in between. */
export class MappedBatches<T> {
  #batch: T[] = [];
  readonly #batchSize: number;
  #itemsSincePause = 0;
  #pausedAt = clock.monotonicNow();
  itemsEmitted = 0;
  readonly #options;

  constructor(
    options: Pick<XtreamJsonBatchOptions<T>, 'mapItem' | 'onBatch' | 'batchSize' | 'shouldContinue'>,
  ) {
    this.#options = options;
    // A missing size becomes NaN and takes the default, as Infinity does. Other sizes become whole
    // numbers from 1 to 5000: 0 gives 1, and 2.7 gives 2.
    const { batchSize = Number.NaN } = options;
    this.#batchSize = Number.isFinite(batchSize)
      ? Math.min(MAX_BATCH_SIZE, Math.max(1, Math.trunc(batchSize)))
      : DEFAULT_BATCH_SIZE;
  }

  async addAll(values: readonly unknown[], firstIndex: number): Promise<void> {
    for (let position = 0; position < values.length; position += 1) {
      throwIfStopped(this.#options.shouldContinue);
      const record = this.#options.mapItem(values[position], firstIndex + position);
      if (record !== null && record !== undefined) {
        this.#batch.push(record);
        if (this.#batch.length >= this.#batchSize) await this.flush();
      }
      // Skipped values count too, since mapping them also takes time.
      this.#itemsSincePause += 1;
      if (this.isPauseDue) await this.pause();
    }
  }

  get isPauseDue(): boolean {
    return this.#itemsSincePause >= HOLD_ITEMS || clock.monotonicNow() - this.#pausedAt >= HOLD_MS;
  }

  async pause(): Promise<void> {
    await clock.yieldToUi();
    this.#itemsSincePause = 0;
    this.#pausedAt = clock.monotonicNow();
  }

  async flush(): Promise<void> {
    if (this.#batch.length === 0) return;
    // The array is replaced, not emptied, so the receiver may keep it. The count rises after
    // onBatch has succeeded: a failed batch is not counted as emitted.
    const full = this.#batch;
    this.#batch = [];
    await this.#options.onBatch(full);
    this.itemsEmitted += full.length;
  }
}

/** One by one: joining the texts for a single parse takes three times as long. */
export function parseJsonObjectBatch(texts: readonly string[], firstIndex: number): unknown[] {
  return texts.map((text, position) => {
    try {
      return JSON.parse(text);
    } catch {
      // The cut to 160 characters keeps the message short, and joining white space keeps it on one
      // line. The length given is that of the whole text.
      const excerpt = text.slice(0, 160).replace(/\s+/g, ' ');
      throw new Error(
        `Invalid JSON object in Xtream array payload at index ${firstIndex + position} (${text.length} chars): ${excerpt}`,
      );
    }
  });
}

/**
 * Keeps the order of the texts. One that is longer than the character limit gets a group of its
 * own, because an empty group is not yielded.
 */
function* parseGroups(texts: string[]): Generator<string[]> {
  let group: string[] = [];
  let characters = 0;
  for (const text of texts) {
    const isFull = group.length >= GROUP_OBJECTS || characters + text.length > GROUP_CHARACTERS;
    if (isFull && group.length > 0) {
      yield group;
      group = [];
      characters = 0;
    }
    group.push(text);
    characters += text.length;
  }
  if (group.length > 0) yield group;
}

export function createXtreamJsonArrayBatchParser<T>(
  options: XtreamJsonBatchOptions<T>,
): XtreamJsonArrayParser<XtreamJsonParseSummary> {
  const { totalBytes = 0, shouldContinue, onProgress } = options;
  const extractor = createJsonArrayObjectExtractor();
  const decoder = new TextDecoder();
  const batches = new MappedBatches(options);
  let bytesRead = 0;
  let itemsParsed = 0;
  // Makes the first report due as soon as bytes have come.
  let reportedAt = Number.NEGATIVE_INFINITY;

  async function take(text: string): Promise<void> {
    for (const group of parseGroups(extractor.push(text))) {
      // Cutting up a piece takes long enough by itself.
      if (batches.isPauseDue) await batches.pause();
      throwIfStopped(shouldContinue);
      const values = parseJsonObjectBatch(group, itemsParsed);
      await batches.addAll(values, itemsParsed);
      // Raised after the group is mapped, because it also serves as the index of the group's first
      // object: after 1000 objects the next group starts at 1000.
      itemsParsed += values.length;
    }
  }

  function report(): void {
    reportedAt = clock.monotonicNow();
    onProgress?.({ bytesRead, totalBytes, itemsParsed });
  }

  async function push(text: string, byteLength: number): Promise<void> {
    throwIfStopped(shouldContinue);
    bytesRead += byteLength;
    await take(text);
    if (bytesRead > 0 && clock.monotonicNow() - reportedAt >= REPORT_EVERY_MS) report();
    // Lets other work run after a piece even if it completed no object.
    await batches.pause();
  }

  return {
    // With stream set, the decoder holds back a character that is cut at the end of the piece
    // until its other bytes come.
    pushBytes: (bytes) => push(decoder.decode(bytes, { stream: true }), bytes.length),
    // Counts UTF-8 bytes, not characters, so that bytesRead can be compared with totalBytes.
    pushText: (text) => push(text, new TextEncoder().encode(text).length),
    async finish() {
      await take(decoder.decode());
      // Checked before the last flush: a list that is cut off throws here, and its partly filled
      // batch is not handed on. Full batches have been written by then.
      extractor.flush();
      await batches.flush();
      report();
      return { bytesRead, totalBytes, itemsParsed, itemsEmitted: batches.itemsEmitted };
    },
  };
}

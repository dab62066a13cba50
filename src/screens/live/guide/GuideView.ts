import type { EpgTimeRange } from '../../../browse/epgWindow/epgWindowRecords';
import { createPublishedValue } from '../../../core/publishedValue';
import type { EpgProgram } from '../../../library/epgTypes';
import {
  type EpgVisibleTimelineWindow,
  getEpgVisibleTimelineWindow,
  shouldUpdateEpgVisibleTimelineWindow,
} from './guideWindow';
import { floorToHalfHour, GUIDE_REACH_MS } from './limitGuideAxis';

const MINUTE_MS = 60_000;
const HOUR_MS = 60 * MINUTE_MS;
/** So much of the neighbour shows beside the programme that the remote moves to. */
const PEEK_MS = 15 * MINUTE_MS;
const OVERSCAN_HOURS = 1;
/** Where in the view the time stands that somebody jumps to. */
const ANCHOR = 0.5;

/** Where the guide stands in time, and which programme of a row the remote is on. */
export class GuideView {
  /** Where x is 0. It never moves, so that a page of channels with older programmes moves nothing. */
  readonly originMs: number;
  readonly endMs: number;
  readonly window = createPublishedValue<EpgVisibleTimelineWindow>({ startX: 0, endX: 0 });
  /** The time that the remote is at, in every row; null on the channel itself. */
  readonly cursorMs;
  readonly #pixelsPerMinute: number;
  readonly #scroll: { readonly current: number; set(x: number): void };
  #axis: EpgTimeRange;
  #width = 0;

  constructor(
    nowMs: number,
    pixelsPerMinute: number,
    scroll: { readonly current: number; set(x: number): void },
  ) {
    this.originMs = floorToHalfHour(nowMs - GUIDE_REACH_MS);
    this.endMs = this.originMs + 2 * GUIDE_REACH_MS + HOUR_MS;
    this.cursorMs = createPublishedValue<number | null>(nowMs);
    this.#pixelsPerMinute = pixelsPerMinute;
    this.#scroll = scroll;
    this.#axis = { startMs: nowMs - 3 * HOUR_MS, endMs: nowMs + 24 * HOUR_MS };
  }

  /** The time in view. */
  get shown(): EpgTimeRange {
    const x = this.#scroll.current;
    return { startMs: this.timeAt(x), endMs: this.timeAt(x + this.#width) };
  }

  xAt(timeMs: number): number {
    return ((timeMs - this.originMs) / MINUTE_MS) * this.#pixelsPerMinute;
  }

  timeAt(x: number): number {
    return this.originMs + (x / this.#pixelsPerMinute) * MINUTE_MS;
  }

  /** How far people can go. What is in view stays there. */
  limit(axis: EpgTimeRange): void {
    this.#axis = axis;
  }

  resize(width: number, nowMs: number): void {
    const isFirst = this.#width === 0;
    this.#width = width;
    if (isFirst) this.jumpTo(nowMs);
    else this.scrollTo(this.#scroll.current);
  }

  scrollTo(x: number): void {
    const lowest = this.xAt(this.#axis.startMs);
    const highest = Math.max(lowest, this.xAt(this.#axis.endMs) - this.#width);
    const scrollX = Math.min(Math.max(x, lowest), highest);
    this.#scroll.set(scrollX);
    const hourWidth = 60 * this.#pixelsPerMinute;
    const next = getEpgVisibleTimelineWindow({
      scrollX,
      viewportWidth: this.#width,
      hourWidth,
      overscanHours: OVERSCAN_HOURS,
    });
    if (shouldUpdateEpgVisibleTimelineWindow(this.window.get(), next, hourWidth)) this.window.set(next);
  }

  /** Brings the time to the middle, and the remote to it. */
  jumpTo(timeMs: number): void {
    this.scrollTo(this.xAt(timeMs) - this.#width * ANCHOR);
    const { startMs, endMs } = this.shown;
    this.cursorMs.set(Math.min(Math.max(timeMs, startMs), endMs - 1));
  }

  /** Of one row: the programme that the remote is on. Undefined on the channel, and where nothing is known. */
  programAtCursor(programs: readonly EpgProgram[]): EpgProgram | undefined {
    const cursorMs = this.cursorMs.get();
    if (cursorMs === null) return undefined;
    const { startMs, endMs } = this.shown;
    const timeMs = Math.min(Math.max(cursorMs, startMs), endMs - 1);
    const distance = ({ start, end }: EpgProgram) =>
      Math.max(0, start - timeMs, end <= timeMs ? timeMs - end + 1 : 0);
    return programs
      .filter(({ start, end }) => end > startMs && start < endMs)
      .reduce<EpgProgram | undefined>(
        (best, program) => (best && distance(best) <= distance(program) ? best : program),
        undefined,
      );
  }

  /** To the next programme of the row; where nothing is known, an hour on. */
  moveRight(programs: readonly EpgProgram[]): void {
    const cursorMs = this.cursorMs.get();
    if (cursorMs === null) {
      this.cursorMs.set(this.shown.startMs);
      return;
    }
    const current = this.programAtCursor(programs);
    const fromMs = current?.end ?? cursorMs + HOUR_MS;
    const next = programs.find(({ start }) => start >= fromMs);
    const isNear = next && next.start < fromMs + HOUR_MS;
    this.#moveTo(isNear ? next.start : fromMs, isNear ? next.end : fromMs + HOUR_MS);
  }

  /**
   * To the programme before. Beyond the edge of the view it goes on only where the past can be played; else, and at the
   * start of the guide, to the channel. False: it was there already.
   */
  moveLeft(programs: readonly EpgProgram[], isPastPlayable: boolean, nowMs: number): boolean {
    const cursorMs = this.cursorMs.get();
    if (cursorMs === null) return false;
    const current = this.programAtCursor(programs);
    const untilMs = current?.start ?? cursorMs;
    const before = programs.findLast(({ end }) => end <= untilMs);
    const isNear = before && before.end > untilMs - HOUR_MS;
    const startMs = isNear ? before.start : untilMs - HOUR_MS;
    const endMs = isNear ? before.end : untilMs;
    const isAtEdge = untilMs <= this.shown.startMs + PEEK_MS;
    if (endMs <= this.#axis.startMs || (isAtEdge && endMs <= nowMs && !isPastPlayable)) {
      this.cursorMs.set(null);
    } else this.#moveTo(startMs, endMs);
    return true;
  }

  #moveTo(startMs: number, endMs: number): void {
    if (startMs >= this.#axis.endMs) return;
    const shown = this.shown;
    const lengthMs = shown.endMs - shown.startMs;
    if (startMs < shown.startMs) this.scrollTo(this.xAt(startMs - PEEK_MS));
    else if (endMs > shown.endMs) {
      this.scrollTo(this.xAt(Math.min(startMs - PEEK_MS, endMs + PEEK_MS - lengthMs)));
    }
    this.cursorMs.set(startMs);
  }
}

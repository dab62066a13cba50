import type { EpgTimeRange } from '../../../browse/epgWindow/epgWindowRecords';
import { createPublishedValue } from '../../../core/publishedValue';
import type { EpgProgram } from '../../../library/epgTypes';
import { getEpgDayJumpTargetDate, getEpgQuickJumpTargetDate } from './epgJumpTargets';
import {
  type EpgVisibleTimelineWindow,
  getEpgVisibleTimelineWindow,
  shouldUpdateEpgVisibleTimelineWindow,
} from './guideWindow';
import { floorToHalfHour, GUIDE_REACH_MS } from './limitGuideAxis';

const MINUTE_MS = 60_000;
const HOUR_MS = 60 * MINUTE_MS;
const DAY_MS = 24 * HOUR_MS;
/** So much of the neighbour shows beside the programme that the remote moves to. */
const PEEK_MS = 15 * MINUTE_MS;
const OVERSCAN_HOURS = 1;
/** Where nothing is known the remote goes on by so much, and what is further away is not meant. */
const GAP_STEP_MS = HOUR_MS;
/** Where in the view the time stands that somebody jumps to. */
const ANCHOR = 0.5;
/** Nobody looks any more at a guide in which nothing was done for so long. */
const LEFT_OPEN_MS = HOUR_MS;

/** A television may be left on in it. A page could be some ten times as wide. */
const LONGEST_OPEN_MS = 366 * DAY_MS;

export type QuickJump = 'now' | 'plus2' | 'evening';

/** Where the guide stands in time, and which programme of a row the remote is on. */
export class GuideView {
  /** Where x is 0. It never moves, so that a page of channels with older programmes moves nothing. */
  readonly originMs: number;
  readonly endMs: number;
  readonly window = createPublishedValue<EpgVisibleTimelineWindow>({ startX: 0, endX: 0 });
  /** The time that the remote is at, in every row; null on the channel itself. */
  readonly cursorMs;
  /** Of the timeline on screen: the open sidebar takes some of it. */
  readonly width = createPublishedValue(0);
  /** The last jump; null after one by days. */
  readonly lastJump = createPublishedValue<QuickJump | null>('now');
  /** What the guide shows as now. */
  nowMs: number;
  readonly #pixelsPerMinute: number;
  readonly #scroll: { readonly current: number; set(x: number): void };
  #axis: EpgTimeRange;
  /** What was shown as now when the remote was last on it; null when it is at another time. */
  #onNowAtMs: number | null;
  /** When somebody last did something in it; null while something else has the focus. */
  #usedAtMs: number | null = null;

  constructor(
    nowMs: number,
    pixelsPerMinute: number,
    scroll: { readonly current: number; set(x: number): void },
  ) {
    this.nowMs = nowMs;
    this.originMs = floorToHalfHour(nowMs - GUIDE_REACH_MS);
    this.endMs = this.originMs + 2 * GUIDE_REACH_MS + LONGEST_OPEN_MS;
    this.cursorMs = createPublishedValue<number | null>(nowMs);
    this.#pixelsPerMinute = pixelsPerMinute;
    this.#scroll = scroll;
    this.#onNowAtMs = nowMs;
    this.#axis = { startMs: nowMs - 3 * HOUR_MS, endMs: nowMs + DAY_MS };
  }

  /** The time in view. */
  get shown(): EpgTimeRange {
    const x = this.#scroll.current;
    return { startMs: this.timeAt(x), endMs: this.timeAt(x + this.width.get()) };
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

  resize(width: number): void {
    const isFirst = this.width.get() === 0;
    this.width.set(width);
    if (isFirst) this.#bring(this.nowMs);
    else this.scrollTo(this.#scroll.current);
  }

  scrollTo(x: number): void {
    const lowest = this.xAt(this.#axis.startMs);
    const highest = Math.max(lowest, this.xAt(this.#axis.endMs) - this.width.get());
    const scrollX = Math.min(Math.max(x, lowest), highest);
    this.#scroll.set(scrollX);
    const hourWidth = 60 * this.#pixelsPerMinute;
    const next = getEpgVisibleTimelineWindow({
      scrollX,
      viewportWidth: this.width.get(),
      hourWidth,
      overscanHours: OVERSCAN_HOURS,
    });
    if (shouldUpdateEpgVisibleTimelineWindow(this.window.get(), next, hourWidth)) this.window.set(next);
  }

  jump(to: QuickJump): void {
    this.lastJump.set(to);
    const target = to === 'now' ? this.nowMs : getEpgQuickJumpTargetDate(to, new Date(this.nowMs)).getTime();
    this.#jumpTo(target);
  }

  jumpByDays(dayDelta: number): void {
    this.lastJump.set(null);
    const target = getEpgDayJumpTargetDate({
      timelineStartMs: this.originMs,
      scrollX: this.#scroll.current,
      pixelsPerMinute: this.#pixelsPerMinute,
      dayDelta,
      dayMs: DAY_MS,
    });
    this.#jumpTo(target.getTime());
  }

  /** There is a new guide: everybody is led back to now. Who is on a channel stays on it. */
  returnToNow(): void {
    if (this.width.get() === 0) return;
    const isOnChannel = this.cursorMs.get() === null;
    this.jump('now');
    if (isOnChannel) this.cursorMs.set(null);
  }

  /** The clock goes on, and a guide that was left open with it: the next evening it would show, and play, this one. */
  passTo(nowMs: number): void {
    this.nowMs = nowMs;
    if (this.#usedAtMs !== null && nowMs - this.#usedAtMs >= LEFT_OPEN_MS) this.returnToNow();
  }

  use(): void {
    if (this.#usedAtMs !== null) this.#usedAtMs = this.nowMs;
  }

  /** The focus goes to another row, or out of the guide. */
  leaveRow(programs: readonly EpgProgram[]): void {
    this.#usedAtMs = null;
    const program = this.programAtCursor(programs);
    const isRunning = program && program.start <= this.nowMs && this.nowMs < program.end;
    this.#onNowAtMs = isRunning ? this.nowMs : null;
  }

  /** Who has watched what ran goes on with what runs by then: a press would play the recording of what has ended. */
  enterRow(): void {
    this.#usedAtMs = this.nowMs;
    const hasStayed = this.#onNowAtMs === null || this.#onNowAtMs === this.nowMs;
    if (hasStayed || this.cursorMs.get() === null) return;
    const { startMs, endMs } = this.shown;
    if (startMs <= this.nowMs && this.nowMs < endMs) this.cursorMs.set(this.nowMs);
    else this.jump('now');
  }

  /** Of one row: the programme that the remote is on. Undefined on the channel, and where nothing is known. */
  programAtCursor(programs: readonly EpgProgram[]): EpgProgram | undefined {
    const timeMs = this.#cursorInView();
    if (timeMs === null) return undefined;
    const { startMs, endMs } = this.shown;
    const distance = ({ start, end }: EpgProgram) =>
      Math.max(0, start - timeMs, end <= timeMs ? timeMs - end + 1 : 0);
    let best: EpgProgram | undefined;
    for (const program of programs) {
      if (program.end <= startMs || program.start >= endMs || distance(program) >= GAP_STEP_MS) continue;
      // Some guides let programmes overlap by a minute: the later one counts, or it could not be reached.
      if (!best || distance(program) <= distance(best)) best = program;
    }
    return best;
  }

  /** The time that gets the outline in a row: that of its programme, or an hour of a gap. Null on the channel. */
  stretchAtCursor(programs: readonly EpgProgram[]): EpgTimeRange | null {
    const timeMs = this.#cursorInView();
    if (timeMs === null) return null;
    const program = this.programAtCursor(programs);
    if (program) return { startMs: program.start, endMs: program.end };
    const next = programs.find(({ start }) => start > timeMs);
    return {
      startMs: timeMs,
      endMs: Math.min(timeMs + GAP_STEP_MS, next?.start ?? Number.POSITIVE_INFINITY),
    };
  }

  /** Nothing of what comes after the remote's programme is in view. */
  isAtRightEdge(programs: readonly EpgProgram[]): boolean {
    const stretch = this.stretchAtCursor(programs);
    return stretch !== null && stretch.endMs + PEEK_MS >= this.shown.endMs;
  }

  /** To the next programme of the row; through a gap hour by hour. */
  moveRight(programs: readonly EpgProgram[]): void {
    this.#usedAtMs = this.nowMs;
    const cursorMs = this.#cursorInView();
    if (cursorMs === null) {
      this.cursorMs.set(this.shown.startMs);
      return;
    }
    const program = this.programAtCursor(programs);
    const fromMs = program?.end ?? cursorMs;
    const next = programs.find(({ start }) => start > Math.max(cursorMs, program?.start ?? 0));
    const isNear = next && next.start < fromMs + GAP_STEP_MS;
    const startMs = isNear ? next.start : fromMs + GAP_STEP_MS;
    if (startMs < this.#axis.endMs) this.#moveTo(startMs, isNear ? next.end : startMs + GAP_STEP_MS);
  }

  /**
   * To the programme before. Beyond the edge of the view it goes on only where the past can be played; else, and at the
   * start of the guide, to the channel. False: it was there already.
   */
  moveLeft(programs: readonly EpgProgram[], isPastPlayable: boolean): boolean {
    this.#usedAtMs = this.nowMs;
    const cursorMs = this.cursorMs.get();
    if (cursorMs === null) return false;
    const untilMs = this.programAtCursor(programs)?.start ?? cursorMs;
    const isAtEdge = untilMs <= this.shown.startMs + PEEK_MS;
    if (untilMs <= this.#axis.startMs || (isAtEdge && untilMs <= this.nowMs && !isPastPlayable)) {
      this.cursorMs.set(null);
      return true;
    }
    const before = programs.findLast(({ start }) => start < untilMs);
    if (before && before.end > untilMs - GAP_STEP_MS) this.#moveTo(before.start, before.end);
    else this.#moveTo(untilMs - GAP_STEP_MS, untilMs);
    return true;
  }

  #cursorInView(): number | null {
    const cursorMs = this.cursorMs.get();
    if (cursorMs === null) return null;
    const { startMs, endMs } = this.shown;
    return Math.min(Math.max(cursorMs, startMs), endMs - 1);
  }

  /** To the middle of the view, and the remote to it. */
  #jumpTo(timeMs: number): void {
    this.#onNowAtMs = timeMs === this.nowMs ? timeMs : null;
    this.#bring(timeMs);
    const { startMs, endMs } = this.shown;
    this.cursorMs.set(Math.min(Math.max(timeMs, startMs), endMs - 1));
  }

  #bring(timeMs: number): void {
    this.scrollTo(this.xAt(timeMs) - this.width.get() * ANCHOR);
  }

  #moveTo(startMs: number, endMs: number): void {
    const shown = this.shown;
    const lengthMs = shown.endMs - shown.startMs;
    if (startMs < shown.startMs) this.scrollTo(this.xAt(startMs - PEEK_MS));
    else if (endMs > shown.endMs) {
      this.scrollTo(this.xAt(Math.min(startMs - PEEK_MS, endMs + PEEK_MS - lengthMs)));
    }
    this.cursorMs.set(startMs);
  }
}

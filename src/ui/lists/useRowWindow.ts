import {
  type RefObject,
  useEffect,
  useInsertionEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { flushSync } from 'react-dom';
import { clock } from '../../native/clock';
import type { Off } from '../../native/off';
import { roomAtEdges } from '../layout/roomAtEdges';
import {
  chooseBase,
  covers,
  growRange,
  isSameRange,
  LONGEST_ELEMENT,
  type RowRange,
  rowsBetween,
} from './rowRange';

export interface RowWindowOptions {
  horizontal: boolean;
  rowLength: number;
  rowCount: number;
  initialRow: number;
  firstCount: number;
  batch: number;
  batchPeriodMs: number;
  /** How far beyond the view rows are drawn, in pixels; without it in views. */
  drawDistance?: number;
  viewsBeyond: number;
  /** After every change of the offset, of the view's size or of the content. */
  onMove(place: ScrollPlace): void;
}

export interface ScrollPlace {
  offset: number;
  viewLength: number;
  contentLength: number;
  /** Where the rows begin inside the content, behind the header. */
  rowsStart: number;
}

interface Drawn {
  rows: RowRange;
  /** How much of the list lies before the laid-out part. */
  base: number;
}

/** Works out which rows are drawn, from offsets alone: rows are never measured. */
export class RowWindow {
  place: ScrollPlace;
  options!: RowWindowOptions;
  #scroller: HTMLElement | null = null;
  /** What an item that the list is sent to keeps free at the edges of the view, for its ring. */
  #edges: [start: number, end: number] = [0, 0];
  #stopBatch: Off | null = null;
  #drawn: Drawn;
  readonly #draw;

  constructor(drawn: Drawn, draw: (drawn: Drawn) => void, offset: number) {
    this.#drawn = drawn;
    this.#draw = draw;
    this.place = { offset, viewLength: 0, contentLength: 0, rowsStart: 0 };
  }

  get rowsLength(): number {
    return this.options.rowLength * this.options.rowCount;
  }

  /** Reads the layout that only the page knows: the view's size and where the rows begin. */
  measure(scroller: HTMLElement, rows: HTMLElement): void {
    this.#scroller = scroller;
    // Hidden with its part of the screen: all rows must be there when it is back.
    if (this.place.viewLength > 0 && !scroller.checkVisibility()) return;
    const { horizontal } = this.options;
    this.#edges = roomAtEdges(scroller, horizontal);
    const content = rows.parentElement as HTMLElement;
    const physical = horizontal ? content.offsetWidth : content.offsetHeight;
    const hidden = Math.max(0, this.rowsLength - LONGEST_ELEMENT);
    this.place = {
      offset: this.place.offset,
      viewLength: horizontal ? scroller.clientWidth : scroller.clientHeight,
      contentLength: physical + hidden,
      rowsStart: horizontal ? rows.offsetLeft : rows.offsetTop,
    };
    this.update();
  }

  /** The offset that shows a row at a place of the view: 0 at its start, 1 at its end. */
  offsetOf(row: number, viewPosition = 0): number {
    const { rowLength } = this.options;
    const { rowsStart, viewLength } = this.place;
    const [start, end] = this.#edges;
    const free = viewLength - start - end - rowLength;
    return rowsStart + row * rowLength - start - viewPosition * free;
  }

  /** Gives the offset that was reached: a list stops at its ends. */
  scrollTo(wanted: number, animated = false): number {
    const { viewLength, contentLength } = this.place;
    const offset = Math.min(Math.max(0, wanted), Math.max(0, contentLength - viewLength));
    const base = chooseBase(offset, this.#drawn.base, this.rowsLength);
    if (animated && base === this.#drawn.base) {
      this.#scroller?.scrollTo({
        [this.options.horizontal ? 'left' : 'top']: offset - base,
        behavior: 'smooth',
      });
      return offset;
    }
    this.place = { ...this.place, offset };
    this.update(base);
    this.applyOffset();
    return offset;
  }

  scrollBy(distance: number): number {
    // React puts a scroller back after it has given the focus again to an element that it moved.
    const side = this.options.horizontal ? 'scrollLeft' : 'scrollTop';
    const before = this.#scroller ? this.#scroller[side] + this.#drawn.base : this.place.offset;
    return this.scrollTo(before + distance) - before;
  }

  /** The browser has scrolled. */
  readOffset(): void {
    if (!this.#scroller) return;
    const physical = this.options.horizontal ? this.#scroller.scrollLeft : this.#scroller.scrollTop;
    const offset = physical + this.#drawn.base;
    // Offsets come back in whole device pixels.
    if (Math.abs(offset - this.place.offset) < 1) return;
    this.place = { ...this.place, offset };
    flushSync(() => this.update(chooseBase(offset, this.#drawn.base, this.rowsLength)));
  }

  /** After a commit, when the content is long enough for the offset. */
  applyOffset(): void {
    if (!this.#scroller) return;
    const side = this.options.horizontal ? 'scrollLeft' : 'scrollTop';
    const physical = this.place.offset - this.#drawn.base;
    if (Math.abs(this.#scroller[side] - physical) >= 1) this.#scroller[side] = physical;
  }

  /**
   * At once only rows that show, or that the next key press leads to, are drawn. The others follow in batches of
   * their own, so that a key press does not wait for them.
   */
  update(base = this.#drawn.base, batch = 0): void {
    const { rowLength, rowCount, drawDistance, viewsBeyond, onMove } = this.options;
    const { offset, viewLength, rowsStart } = this.place;
    const from = offset - rowsStart;
    const beyond = Math.max(drawDistance ?? viewsBeyond * viewLength, rowLength);
    const within = (margin: number) =>
      rowsBetween(from - margin, from + viewLength + margin, rowLength, rowCount);
    const needed = within(rowLength);
    const wanted = within(beyond);
    const isEnough = batch === 0 && covers(this.#drawn.rows, needed);
    const rows = isEnough ? this.#drawn.rows : growRange(this.#drawn.rows, needed, wanted, batch);
    if (!isSameRange(rows, this.#drawn.rows) || base !== this.#drawn.base) {
      this.#drawn = { rows, base };
      this.#draw(this.#drawn);
    }
    if (!isSameRange(rows, wanted)) this.#batchSoon();
    onMove(this.place);
  }

  #batchSoon(): void {
    this.#stopBatch ??= clock.setTimer(() => {
      this.#stopBatch = null;
      this.update(this.#drawn.base, this.options.batch);
    }, this.options.batchPeriodMs);
  }

  dispose(): void {
    this.#stopBatch?.();
  }
}

export function useRowWindow(
  options: RowWindowOptions,
  scroller: RefObject<HTMLElement | null>,
  rowsRef: RefObject<HTMLElement | null>,
): { window: RowWindow; drawn: Drawn } {
  const { initialRow, firstCount, rowCount, rowLength } = options;
  const [drawn, setDrawn] = useState<Drawn>(() => ({
    rows: { first: initialRow, last: Math.min(rowCount, initialRow + firstCount) - 1 },
    base: chooseBase(initialRow * rowLength, 0, rowCount * rowLength),
  }));
  const first = useRef({ drawn, offset: initialRow * rowLength });
  const window = useMemo(() => new RowWindow(first.current.drawn, setDrawn, first.current.offset), []);
  const hasStarted = useRef(false);
  useInsertionEffect(() => {
    window.options = options;
  });

  // biome-ignore lint/correctness/useExhaustiveDependencies: another length changes the content
  useLayoutEffect(() => {
    if (!scroller.current || !rowsRef.current) return;
    window.measure(scroller.current, rowsRef.current);
  }, [window, scroller, rowsRef, rowCount, rowLength]);
  // The items may come later than the list.
  useLayoutEffect(() => {
    if (hasStarted.current || rowCount === 0) return;
    hasStarted.current = true;
    if (initialRow > 0) window.scrollTo(window.offsetOf(initialRow));
  }, [window, rowCount, initialRow]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the content may be long enough only now
  useLayoutEffect(() => window.applyOffset(), [window, drawn.base, rowCount]);

  useEffect(() => {
    const view = scroller.current;
    const rows = rowsRef.current;
    if (!view || !rows?.parentElement) return;
    const observer = new ResizeObserver(() => window.measure(view, rows));
    observer.observe(view);
    // What the content keeps free at its end may change while its rows do not.
    observer.observe(rows.parentElement, { box: 'border-box' });
    const onScroll = () => window.readOffset();
    view.addEventListener('scroll', onScroll, { passive: true });
    return () => {
      observer.disconnect();
      view.removeEventListener('scroll', onScroll);
      window.dispose();
    };
  }, [window, scroller, rowsRef]);
  return { window, drawn };
}

import { type Direction, type FacingRect, facing, isSideways, overlapsAcross } from './facingRect';
import { ancestorsOf, type FocusTreeNode } from './focusTree';
import { clampRect, isEmptyRect, type Rect } from './rect';

// Rows that are laid out in fractions of a pixel are still one below the other.
const TOLERANCE = 1;

interface Way {
  /** The focused element as it counts for candidates behind these scrollers. */
  from: FacingRect;
  /** What hides the candidate: the scrollers around it alone. */
  hiding: Rect[];
  leads(to: FacingRect): boolean;
}

const scrollersAround = (node: FocusTreeNode) => ancestorsOf(node).filter((ancestor) => ancestor.scroller);

/** How scrollers bound the search from one element; candidates in the same scroller share the answer. */
export class ScrollBounds {
  readonly #ways = new Map<FocusTreeNode | null, Way | null>();
  readonly #around: FocusTreeNode[];
  readonly #visibleAcross: FacingRect | null;
  readonly #origin;
  readonly #direction;

  constructor(origin: FocusTreeNode, direction: Direction, viewport: Rect) {
    this.#origin = origin;
    this.#direction = direction;
    this.#around = scrollersAround(origin);
    const visible = this.#around.reduce((rect, scroller) => clampRect(rect, scroller.rect), origin.rect);
    const shown = clampRect(visible, viewport);
    this.#visibleAcross = isEmptyRect(shown) ? null : facing(shown, direction);
  }

  /** The two elements as they count for each other, or `null` when no way leads there. */
  between(candidate: FocusTreeNode): { from: FacingRect; to: FacingRect } | null {
    let scroller = candidate.parent;
    while (scroller && !scroller.scroller) scroller = scroller.parent;
    let way = this.#ways.get(scroller);
    if (way === undefined) {
      way = this.#wayInto(scroller);
      this.#ways.set(scroller, way);
    }
    if (!way) return null;
    const shown = way.hiding.reduce(clampRect, candidate.rect);
    if (isEmptyRect(shown) && !isEmptyRect(candidate.rect)) return null;
    const to = facing(shown, this.#direction);
    return way.leads(to) ? { from: way.from, to } : null;
  }

  #wayInto(innermost: FocusTreeNode | null): Way | null {
    const direction = this.#direction;
    const around = this.#around;
    const into = innermost ? [innermost, ...scrollersAround(innermost)] : [];
    const left = around.filter((scroller) => !into.includes(scroller));
    const entered = into.filter((scroller) => !around.includes(scroller));
    const shared = around.filter((scroller) => into.includes(scroller));

    if (left.some((scroller) => this.#hasUnmountedItemsAhead(scroller))) return null;

    const shown = facing(
      left.reduce((rect, scroller) => clampRect(rect, scroller.rect), this.#origin.rect),
      direction,
    );
    const across = this.#visibleAcross ?? shown;
    const from = { near: shown.near, far: shown.far, start: across.start, end: across.end };
    const leftFaces = left.map((scroller) => ({ scroller, face: facing(scroller.rect, direction) }));
    const hiding = entered.map((scroller) => scroller.rect);

    if (isSideways(direction)) {
      const staysInRow = shared.some(({ scroller }) => scroller?.unmounted || scroller?.horizontal);
      const columns = leftFaces.filter(({ scroller }) => !scroller.scroller?.horizontal);
      return {
        from,
        hiding,
        leads: (to) =>
          (!staysInRow || overlapsAcross(from, to)) && columns.every(({ face }) => overlapsAcross(face, to)),
      };
    }
    if (entered.some((scroller) => from.far > facing(scroller.rect, direction).near + TOLERANCE)) return null;
    return { from, hiding, leads: (to) => leftFaces.every(({ face }) => face.far <= to.near + TOLERANCE) };
  }

  #hasUnmountedItemsAhead({ scroller }: FocusTreeNode): boolean {
    if (!scroller?.unmounted || scroller.horizontal !== isSideways(this.#direction)) return false;
    const forwards = this.#direction === 'down' || this.#direction === 'right';
    return forwards ? scroller.unmounted.after : scroller.unmounted.before;
  }
}

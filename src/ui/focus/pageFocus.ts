import { flushSync } from 'react-dom';
import { clock } from '../../native/clock';
import { deviceFacts } from '../../native/deviceFacts';
import { roomAtEdges } from '../layout/roomAtEdges';
import type { FocusPage } from './FocusEngine';
import type { FocusNode, FocusRoot } from './FocusNode';
import type { FocusTreeNode } from './focusTree';
import type { Rect } from './rect';
import { toTreeNode } from './toTreeNode';

// Set on every view that matters to focus, so that one query finds them in document order.
const MARK = 'data-focus-node';

const nodesByElement = new WeakMap<Element, FocusNode>();

export function bindView(element: HTMLElement, node: FocusNode): void {
  nodesByElement.set(element, node);
  element.setAttribute(MARK, '');
}

export function closestNode(element: Element | null, fits: (node: FocusNode) => boolean): FocusNode | null {
  for (let view = element; view; view = view.parentElement) {
    const node = nodesByElement.get(view);
    if (node && fits(node)) return node;
  }
  return null;
}

function isDisplayed(element: HTMLElement): boolean {
  return element.isConnected && element.checkVisibility();
}

function measure(isLive: (root: FocusRoot) => boolean): { tree: FocusTreeNode[]; viewport: Rect } {
  const tree: FocusTreeNode[] = [];
  const open: { element: Element; node: FocusTreeNode }[] = [];
  for (const element of document.querySelectorAll<HTMLElement>(`[${MARK}]`)) {
    const node = nodesByElement.get(element);
    if (!node?.mounted || !isLive(node.root)) continue;
    while (open.length && !open.at(-1)?.element.contains(element)) open.pop();
    const { left, top, right, bottom } = element.getBoundingClientRect();
    const measured = toTreeNode(node, { left, top, right, bottom });
    measured.parent = open.at(-1)?.node ?? null;
    if (left === right && top === bottom && !isDisplayed(element)) measured.focusable = false;
    tree.push(measured);
    open.push({ element, node: measured });
  }
  return { tree, viewport: { left: 0, top: 0, right: window.innerWidth, bottom: window.innerHeight } };
}

function around(node: FocusNode): FocusNode[] {
  const found: FocusNode[] = [];
  for (let view = (node.view as Element).parentElement; view; view = view.parentElement) {
    const outer = nodesByElement.get(view);
    if (outer?.mounted) found.push(outer);
  }
  return found;
}

/** The shortest way until a span shows whole, or fills the view when it is longer. */
function distanceIntoView(start: number, end: number, viewStart: number, viewEnd: number, centred: boolean) {
  const toStart = start - viewStart;
  const toEnd = end - viewEnd;
  if (centred) return (toStart + toEnd) / 2;
  return Math.min(Math.max(0, Math.min(toStart, toEnd)), Math.max(toStart, toEnd));
}

/** Gives the way it went: a scroller stops at its ends. */
export function scrollElementBy(scroller: HTMLElement, horizontal: boolean, distance: number): number {
  const side = horizontal ? 'scrollLeft' : 'scrollTop';
  const before = scroller[side];
  scroller[side] = before + distance;
  return scroller[side] - before;
}

function reveal(node: FocusNode, outer: readonly FocusNode[]): void {
  // One layout read for all scrollers; what an inner one moves is taken into account for the outer ones.
  const element = node.view as HTMLElement;
  const views = outer.filter(({ props }) => props.scroller).map(({ view }) => view as HTMLElement);
  if (!views.length) return;
  const rect = element.getBoundingClientRect();
  const bounds = new Map(views.map((view) => [view, view.getBoundingClientRect()]));
  let movedX = 0;
  let movedY = 0;
  let centred = node.props.centred === true;
  for (const { props, view } of outer) {
    centred ||= props.centred === true;
    if (!props.scroller) continue;
    const scroller = view as HTMLElement;
    const window = bounds.get(scroller) as DOMRect;
    const { horizontal, scrollBy } = props.scroller;
    const [start, end] = roomAtEdges(scroller, horizontal);
    const distance = horizontal
      ? distanceIntoView(
          rect.left - movedX,
          rect.right - movedX,
          window.left + start,
          window.right - end,
          centred,
        )
      : distanceIntoView(
          rect.top - movedY,
          rect.bottom - movedY,
          window.top + start,
          window.bottom - end,
          centred,
        );
    centred = false;
    if (Math.abs(distance) < 1) continue;
    const moved = scrollBy ? scrollBy(distance) : scrollElementBy(scroller, horizontal, distance);
    if (horizontal) movedX += moved;
    else movedY += moved;
  }
}

let following = false;

/** The browser's focus events that the engine itself causes. */
export const isFollowing = () => following;

function follow(node: FocusNode | null): void {
  // On a phone the engine holds no focus, and the field that a person types in must keep the browser's.
  if (!deviceFacts.isTV) return;
  const { activeElement } = document;
  if (activeElement === (node?.view ?? document.body)) return;
  following = true;
  if (node) HTMLElement.prototype.focus.call(node.view, { preventScroll: true });
  else if (activeElement instanceof HTMLElement) HTMLElement.prototype.blur.call(activeElement);
  following = false;
}

/** The focus engine's hands and eyes in the browser. */
export const pageFocus: FocusPage = {
  measure,
  around,
  isDisplayed: (node) => isDisplayed(node.view as HTMLElement),
  precedes: (a, b) =>
    ((a.view as Element).compareDocumentPosition(b.view as Element) & Node.DOCUMENT_POSITION_FOLLOWING) !== 0,
  reveal,
  follow,
  commit: (run) => flushSync(run),
  soon: (run) => queueMicrotask(run),
  nextFrame: (run) => clock.nextFrame(run),
  report: (error) =>
    clock.setTimer(() => {
      throw error;
    }, 0),
};

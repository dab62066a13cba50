import type { Off } from '../../native/off';
import type { FocusChangeEvent, FocusNode, FocusNodeProps, FocusRoot } from './FocusNode';
import { FocusSearch } from './FocusSearch';
import type { Direction } from './facingRect';
import type { FocusTree } from './focusTree';
import type { Rect } from './rect';

/** What the engine needs of the page it works on. */
export interface FocusPage {
  /** All views of the live roots, measured together. */
  measure(isLive: (root: FocusRoot) => boolean): { tree: FocusTree; viewport: Rect };
  /** The views around one, innermost first. */
  around(node: FocusNode): FocusNode[];
  isDisplayed(node: FocusNode): boolean;
  precedes(a: FocusNode, b: FocusNode): boolean;
  /** Scrolls until the element shows. */
  reveal(node: FocusNode, around: readonly FocusNode[]): void;
  /** Moves the browser's own focus along, for screen readers. */
  follow(node: FocusNode | null): void;
  /** Runs it and draws at once what it changed. */
  commit(run: () => void): void;
  /** After the running code has ended. */
  soon(run: () => void): void;
  nextFrame(run: () => void): Off;
  report(error: unknown): void;
}

/** Hears who has the focus, null when it is lost, and whether a direction key has moved it. */
export type FocusWatcher = (holder: FocusNode | null, isByKey: boolean) => void;

interface Place {
  node: FocusNode;
  around: readonly FocusNode[];
}

/** Who has focus, who had it, and in which order everybody is told. */
export class FocusEngine {
  holder: FocusNode | null = null;

  readonly #nodes = new Map<number, FocusNode>();
  readonly #roots = new Set<FocusRoot>();
  readonly #modals: FocusRoot[] = [];
  #topRoute: FocusRoot | undefined;
  #turn = 0;
  #changes: (FocusNode | null)[] = [];
  #delivering = false;
  #settling = false;
  #preferred: FocusNode[] = [];
  #requests: FocusNode[] = [];
  /** Who was last told that it has focus. */
  #told: Place | null = null;
  #lastPlace: { tag: number | null; guidesAround: number[] } = { tag: null, guidesAround: [] };
  #checksFirstFocus = false;
  #hasClosedModal = false;
  #watchers: { root: FocusRoot; run: FocusWatcher }[] = [];
  #isMovedByKey = false;
  readonly #page;

  constructor(page: FocusPage) {
    this.#page = page;
  }

  // --- views and roots come and go

  mount(node: FocusNode): void {
    node.mounted = true;
    this.#nodes.set(node.tag, node);
    this.#roots.add(node.root);
    if (node.props.guide) {
      // The whole layout is new, whatever had focus there before.
      if (node.root.guides === 0) node.root.awaitsFocus = true;
      node.root.guides += 1;
    }
    this.#watchFirstFocus(node.root);
  }

  unmount(node: FocusNode): void {
    if (!node.mounted) return;
    node.mounted = false;
    this.#nodes.delete(node.tag);
    if (node.props.guide) node.root.guides -= 1;
    if (this.holder === node) this.#lose();
  }

  update(node: FocusNode, props: FocusNodeProps): void {
    const before = node.props;
    node.props = props;
    if (!node.mounted) return;
    if (!props.focusable && this.holder === node) this.#lose();
    if (props.focusable && !before.focusable) this.#watchFirstFocus(node.root);
  }

  /** Everything below stops taking focus, keys and events. */
  openModal(root: FocusRoot): void {
    this.#modals.push(root);
    this.#roots.add(root);
    this.#dropCovered();
    // What was mounted in it may have asked for focus before the layer was there.
    this.#restore([root]);
    this.#watchFirstFocus(root);
  }

  /** Focus returns with `returnFocus`, at the latest when the running code has ended. */
  closeModal(root: FocusRoot): void {
    const at = this.#modals.indexOf(root);
    if (at < 0) return;
    this.#modals.splice(at, 1);
    this.#roots.delete(root);
    if (this.holder?.root === root) this.#lose();
    this.#hasClosedModal = true;
    this.#page.soon(() => this.returnFocus());
  }

  /** Called in the layout phase of the commit that closed a modal, when what lies below it is up to date. */
  returnFocus(): void {
    if (!this.#hasClosedModal) return;
    this.#hasClosedModal = false;
    this.#restore([...this.#roots]);
    this.#tellInCommit();
    // A modal that came up together with the screen below took the first focus from it.
    if (!this.holder && this.#topRoute) this.#watchFirstFocus(this.#topRoute);
  }

  /** The stack names its roots in order; all but the last are covered. */
  setRoutes(routes: readonly FocusRoot[]): void {
    const top = routes.at(-1);
    this.#topRoute = top;
    const uncovered = top?.covered === true;
    for (const root of routes) {
      this.#roots.add(root);
      root.covered = root !== top;
    }
    for (const root of this.#roots)
      if (root.kind === 'route' && !routes.includes(root)) this.#roots.delete(root);
    this.#dropCovered();
    if (uncovered) this.#restore([top]);
    // Before the effects of this commit: to a screen that reacts to new parameters, a focus event that came later
    // would look like the choice of the person.
    this.#tellInCommit();
    if (top) this.#watchFirstFocus(top);
  }

  isLive = (root: FocusRoot): boolean =>
    this.#modals.length ? root === this.#modals.at(-1) : root.kind !== 'modal' && !root.covered;

  /** The root that answers the back key when no handler has. */
  get backRoot(): FocusRoot | undefined {
    return this.#modals.at(-1) ?? this.#topRoute;
  }

  canTake(node: FocusNode): boolean {
    return (
      node.mounted && node.props.focusable === true && this.isLive(node.root) && this.#page.isDisplayed(node)
    );
  }

  /** Called once everybody else has been told; not while another layer covers the root. */
  watch(root: FocusRoot, run: FocusWatcher): Off {
    const watcher = { root, run };
    this.#watchers = [...this.#watchers, watcher];
    return () => {
      this.#watchers = this.#watchers.filter((other) => other !== watcher);
    };
  }

  // --- requests

  /** Moves focus at once, unless the element cannot take it. One that has it already is only brought into view. */
  request(node: FocusNode): void {
    if (this.#delivering) {
      this.#requests.push(node);
      return;
    }
    if (!node.mounted || !node.props.focusable || !this.#page.isDisplayed(node)) return;
    if (!this.isLive(node.root)) this.#remember(node);
    else if (node !== this.holder) this.#move(node);
    else {
      // After React has put the element elsewhere in its list: the browser's focus was lost on the way.
      this.#page.follow(node);
      this.#page.reveal(node, this.#page.around(node));
    }
  }

  /** Of several in one commit the first on the page counts. */
  requestPreferred(node: FocusNode): void {
    this.#preferred.push(node);
    this.#settleSoon();
  }

  blur(node: FocusNode): void {
    if (this.holder === node) this.#lose();
  }

  // --- keys

  /** Who has focus as a key finds it. Nothing tells the engine that a view around the element was hidden. */
  check(): FocusNode | null {
    if (this.holder && !this.#page.isDisplayed(this.holder)) this.#lose();
    this.settle();
    return this.holder;
  }

  /** Where a direction key leads on the page as it stands. */
  target(direction: Direction): FocusNode | null {
    const { tree, viewport } = this.#page.measure(this.isLive);
    const search = new FocusSearch(tree, viewport);
    const found = this.holder
      ? search.next(this.holder.tag, direction)
      : search.first(this.#lastPlace, direction);
    return (found && this.#nodes.get(found.tag)) ?? null;
  }

  /** Carries out the move, unless the target has gone or a trap came up around the focused element. */
  moveTo(target: FocusNode, direction: Direction): void {
    if (target === this.holder || !this.canTake(target)) return;
    if (this.holder) {
      const traps = this.#page.around(this.holder).filter((guide) => guide.props.guide?.traps[direction]);
      const around = traps.length ? this.#page.around(target) : [];
      if (traps.some((guide) => !around.includes(guide))) return;
    }
    this.#isMovedByKey = true;
    this.#move(target);
    this.settle();
  }

  /** Carries out what was asked for and tells everybody, in order. */
  settle(): void {
    if (this.#delivering) return;
    this.#takePreferred();
    if (!this.#changes.length) return;
    // First: what has the browser's focus as a commit begins gets it back from React if it loses it there.
    this.#page.follow(this.holder);
    this.#page.commit(() => this.#tellAll());
    this.#page.follow(this.holder);
  }

  #tellInCommit(): void {
    this.#tellAll();
    this.#page.follow(this.holder);
  }

  #tellAll(): void {
    // A handler that changes the screen at once lands here again; the running loop tells the rest.
    if (this.#delivering) return;
    while (this.#changes.length || this.#requests.length) {
      const request = this.#changes.length ? undefined : this.#requests.shift();
      if (request) this.request(request);
      else this.#deliver(this.#changes.shift() ?? null);
      if (!this.#changes.length && !this.#requests.length) this.#tellWatchers();
    }
  }

  #tellWatchers(): void {
    const isByKey = this.#isMovedByKey;
    this.#isMovedByKey = false;
    for (const { root, run } of this.#watchers)
      if (this.isLive(root)) this.#call(() => run(this.holder, isByKey));
  }

  #settleSoon(): void {
    if (this.#settling) return;
    this.#settling = true;
    this.#page.soon(() => {
      this.#settling = false;
      this.settle();
    });
  }

  #takePreferred(): void {
    const asked = this.#preferred.filter((node) => node.mounted && node.props.focusable);
    this.#preferred = [];
    // A new route and the one that it covers can ask in one commit: the wish of a covered one counts when it is back.
    const placeOf = ({ root }: FocusNode) => (this.isLive(root) ? null : root);
    // A wish that was taken back meanwhile has been made all the same, but one that stands is newer.
    const goesBefore = (a: FocusNode, b: FocusNode) =>
      !a.props.preferred === !b.props.preferred ? this.#page.precedes(a, b) : a.props.preferred === true;
    for (const place of new Set(asked.map(placeOf))) {
      const first = asked
        .filter((node) => placeOf(node) === place)
        .reduce((best, node) => (goesBefore(node, best) ? node : best));
      // The element may wait for this answer after it got focus back from an uncovered layer.
      if (first === this.holder) this.#changes.push(first);
      else this.request(first);
    }
  }

  #move(to: FocusNode | null): void {
    this.holder = to;
    if (to) {
      if (!to.props.transient) this.#remember(to);
      to.root.awaitsFocus = false;
    }
    this.#changes.push(to);
    this.#settleSoon();
  }

  #lose(): void {
    const root = this.holder?.root;
    this.#move(null);
    if (root?.kind !== 'beside') return;
    // The mini player closed by its own button hands focus back to the screen below.
    this.#page.soon(() => {
      const isEmpty = ![...this.#nodes.values()].some((node) => node.root === root && node.props.focusable);
      if (isEmpty) this.#restore([...this.#roots].filter(({ kind }) => kind === 'route'));
    });
  }

  #dropCovered(): void {
    if (this.holder && !this.isLive(this.holder.root)) this.#lose();
  }

  #remember(node: FocusNode): void {
    this.#turn += 1;
    node.root.last = node;
    node.root.lastAt = this.#turn;
  }

  /**
   * Gives focus back to whoever had it last there. When that has gone, the screen knows what stands in its place: it
   * is told that nobody has the focus, and the mini player must not take it before.
   */
  #restore(roots: FocusRoot[]): void {
    if (this.holder) return;
    const holders = roots
      .filter(this.isLive)
      .sort((a, b) => b.lastAt - a.lastAt)
      .filter(({ kind }, index) => index === 0 || kind !== 'beside')
      .flatMap((root) => root.last ?? []);
    if (holders.length > 0) this.#move(holders.find((node) => this.canTake(node)) ?? null);
  }

  // --- telling

  #deliver(to: FocusNode | null): void {
    const before = this.#told;
    const around = to?.mounted ? this.#page.around(to) : [];
    const now = to?.mounted ? { node: to, around } : null;
    this.#told = now;
    this.#delivering = true;
    const left = before?.around.filter((node) => node.mounted && !around.includes(node)) ?? [];
    const entered = around.filter((node) => !before?.around.includes(node));
    if (before && before.node !== to) this.#tell(before.node, before.node.props.onBlur);
    for (const { props } of left) this.#call(props.guide?.onFocusLeave);
    if (now) {
      this.#lastPlace = { tag: now.node.tag, guidesAround: around.filter(isGuide).map((guide) => guide.tag) };
      for (const guide of around.filter(isGuide)) guide.lastFocused = now.node.tag;
      this.#page.reveal(now.node, around);
      for (const { props } of around.toReversed()) this.#tell(now.node, props.onFocusCapture);
      this.#tell(now.node, now.node.props.onFocusCapture);
      this.#tell(now.node, now.node.props.onFocus);
      for (const { props } of entered.toReversed()) this.#call(props.guide?.onFocusEnter);
    }
    this.#delivering = false;
  }

  #tell(node: FocusNode, handler?: (event: FocusChangeEvent) => void): void {
    if (handler) this.#call(() => handler({ target: node.view }));
  }

  #call(run?: () => void): void {
    try {
      run?.();
    } catch (error) {
      this.#page.report(error);
    }
  }

  // --- the first focus of a route or modal

  #watchFirstFocus(root: FocusRoot): void {
    if (!root.awaitsFocus || root.kind === 'beside' || this.#checksFirstFocus) return;
    this.#checksFirstFocus = true;
    this.#page.nextFrame(() => {
      this.#checksFirstFocus = false;
      this.#giveFirstFocus();
    });
  }

  #giveFirstFocus(): void {
    const waiting = [...this.#roots].filter(
      (root) => root.awaitsFocus && root.guides > 0 && root.kind !== 'beside' && this.isLive(root),
    );
    if (!waiting.length) return;
    const { tree, viewport } = this.#page.measure((root) => waiting.includes(root));
    const first = new FocusSearch(tree, viewport).firstAutoFocus();
    const node = first && this.#nodes.get(first.tag);
    if (!node) return;
    node.root.awaitsFocus = false;
    if (!this.holder) this.request(node);
  }
}

const isGuide = (node: FocusNode) => node.props.guide !== undefined;

import { FocusEngine, type FocusPage } from '../../src/ui/focus/FocusEngine';
import { FocusNode, type FocusNodeProps, FocusRoot } from '../../src/ui/focus/FocusNode';
import type { Direction } from '../../src/ui/focus/facingRect';
import { RemoteControl } from '../../src/ui/focus/RemoteControl';
import type { Rect } from '../../src/ui/focus/rect';
import { toTreeNode } from '../../src/ui/focus/toTreeNode';

/** A view of the stand-in page: left, top, width, height, then what it asks of the focus engine. */
export interface StandInView {
  name: string;
  box: [left: number, top: number, width: number, height: number];
  props: FocusNodeProps;
  inside: StandInView[];
}

type Box = StandInView['box'];
type Links = Partial<Record<Direction, string>>;

export const item = (name: string, box: Box, props: FocusNodeProps & { to?: Links } = {}): StandInView => ({
  name,
  box,
  props: { focusable: true, ...props },
  inside: [],
});

interface GuideOptions {
  autoFocus?: boolean;
  to?: string[];
  traps?: Direction[];
}

export const guide = (
  name: string,
  box: Box,
  options: GuideOptions,
  inside: StandInView[] = [],
): StandInView => {
  const traps = Object.fromEntries((options.traps ?? []).map((direction) => [direction, true]));
  const props = { guide: { autoFocus: options.autoFocus === true, destinations: () => [], traps } };
  return { name, box, props: { ...props, to: options.to } as FocusNodeProps, inside };
};

/** `unmounted` makes it a virtualised list. */
export const scroller = (
  name: string,
  box: Box,
  options: { horizontal?: boolean; unmounted?: { before: boolean; after: boolean } },
  inside: StandInView[],
): StandInView => ({
  name,
  box,
  props: { scroller: { horizontal: options.horizontal === true, unmounted: options.unmounted ?? null } },
  inside,
});

const KEYS: Record<string, string> = {
  up: 'ArrowUp',
  down: 'ArrowDown',
  left: 'ArrowLeft',
  right: 'ArrowRight',
  ok: 'Enter',
  back: 'Escape',
};

function rectOf([left, top, width, height]: Box): Rect {
  return { left, top, right: left + width, bottom: top + height };
}

interface Shown {
  node: FocusNode;
  parent: Shown | null;
  rect: Rect;
}

/** A television without a browser: views with places, a remote, and a log of what the views were told. */
export class StandInTv {
  readonly log: string[] = [];
  readonly page: FocusRoot;
  readonly engine: FocusEngine;
  readonly remote: RemoteControl;
  editing = false;

  #shown: Shown[] = [];
  #lastTag = 0;
  #soon: (() => void)[] = [];
  #frames: (() => void)[] = [];
  #timers: (() => void)[] = [];

  constructor(views: StandInView[], root = new FocusRoot('route')) {
    this.page = root;
    const page: FocusPage = {
      measure: (isLive) => ({ tree: this.#measure(isLive), viewport: rectOf([0, 0, 1000, 600]) }),
      around: (node) => this.#around(node),
      isDisplayed: () => true,
      precedes: (a, b) => this.#indexOf(a) < this.#indexOf(b),
      reveal: () => {},
      follow: () => {},
      commit: (run) => run(),
      soon: (run) => this.#soon.push(run),
      nextFrame: (run) => {
        this.#frames.push(run);
        return () => {};
      },
      report: (error) => {
        throw error;
      },
    };
    this.engine = new FocusEngine(page);
    this.remote = new RemoteControl(
      this.engine,
      {
        commit: page.commit,
        report: page.report,
        setTimer: (run) => {
          this.#timers.push(run);
          return () => {
            this.#timers = this.#timers.filter((other) => other !== run);
          };
        },
        typeKey: () => (this.editing ? 'typed' : 'not editing'),
        endEdit: () => false,
      },
      true,
    );
    this.add(views, root);
  }

  get focused(): string | null {
    return this.engine.holder ? String(this.engine.holder.view) : null;
  }

  node(name: string): FocusNode {
    const found = this.#shown.find(({ node }) => node.view === name);
    if (!found) throw new Error(`Nothing on the screen is called ${name}`);
    return found.node;
  }

  /** Views that come later stand last on the page. */
  add(views: StandInView[], root = this.page, parent: Shown | null = null): void {
    for (const { name, box, props, inside } of views) {
      const node = new FocusNode(root);
      this.#lastTag += 1;
      node.tag = this.#lastTag;
      node.view = name;
      const shown = { node, parent, rect: rectOf(box) };
      this.#shown.push(shown);
      this.engine.update(node, this.#withLog(name, props));
      this.engine.mount(node);
      this.add(inside, root, shown);
    }
    if (!parent) this.settle();
  }

  remove(name: string): void {
    const inside = this.#shown.filter(({ node }) => [node, ...this.#around(node)].includes(this.node(name)));
    this.#shown = this.#shown.filter((shown) => !inside.includes(shown));
    for (const { node } of inside) this.engine.unmount(node);
    this.settle();
  }

  change(name: string, props: FocusNodeProps): void {
    const node = this.node(name);
    this.engine.update(node, { ...node.props, ...props });
    this.settle();
  }

  focus(name: string): this {
    this.engine.request(this.node(name));
    this.settle();
    return this;
  }

  press(...keys: string[]): this {
    for (const key of keys) {
      this.remote.keyDown(KEYS[key] ?? key, false);
      this.settle();
      this.remote.keyUp(KEYS[key] ?? key);
      this.settle();
    }
    return this;
  }

  /** Holds a key for longer than a long press takes; it repeats meanwhile. */
  hold(key: string): this {
    this.remote.keyDown(KEYS[key] ?? key, false);
    this.remote.keyDown(KEYS[key] ?? key, true);
    for (const run of this.#timers.splice(0)) run();
    this.settle();
    this.remote.keyUp(KEYS[key] ?? key);
    this.settle();
    return this;
  }

  frame(): this {
    for (const run of this.#frames.splice(0)) run();
    this.settle();
    return this;
  }

  settle(): void {
    while (this.#soon.length) this.#soon.shift()?.();
  }

  /** What was logged since the last call. */
  told(): string {
    return this.log.splice(0).join(', ');
  }

  #withLog(name: string, props: FocusNodeProps & { to?: Links | string[] }): FocusNodeProps {
    const { to, guide: options } = props;
    const say = (what: string) => () => void this.log.push(`${name} ${what}`);
    const all: FocusNodeProps = {
      ...props,
      onFocus: props.onFocus ?? say('focus'),
      onBlur: props.onBlur ?? say('blur'),
      onPress: props.onPress ?? say('press'),
    };
    if (options) {
      const destinations = () =>
        Array.isArray(to)
          ? to
              .filter((other) => this.#shown.some(({ node }) => node.view === other))
              .map((other) => this.node(other).tag)
          : [];
      all.guide = { ...options, destinations, onFocusEnter: say('enter'), onFocusLeave: say('leave') };
    } else if (to && !Array.isArray(to)) {
      Object.defineProperty(all, 'links', {
        enumerable: true,
        get: () =>
          Object.fromEntries(
            Object.entries(to).map(([direction, other]) => [direction, this.node(other).tag]),
          ),
      });
    }
    return all;
  }

  #indexOf(node: FocusNode): number {
    return this.#shown.findIndex((shown) => shown.node === node);
  }

  #around(node: FocusNode): FocusNode[] {
    const found: FocusNode[] = [];
    const self = this.#shown.find((shown) => shown.node === node);
    for (let parent = self?.parent; parent; parent = parent.parent) found.push(parent.node);
    return found;
  }

  #measure(isLive: (root: FocusRoot) => boolean) {
    const tree = new Map(
      this.#shown
        .filter(({ node }) => isLive(node.root))
        .map((shown) => [shown, toTreeNode(shown.node, shown.rect)] as const),
    );
    for (const [{ parent }, node] of tree) node.parent = (parent && tree.get(parent)) ?? null;
    return [...tree.values()];
  }
}

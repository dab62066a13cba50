import type { Off } from '../../native/off';
import type { FocusEngine } from './FocusEngine';
import type { FocusNode, FocusRoot } from './FocusNode';
import type { Direction } from './facingRect';

export interface RemoteEvent {
  eventType: string;
  /** 0 press, 1 release, 2 repeat. */
  eventKeyAction?: 0 | 1 | 2;
  repeatCount: number;
  /** The element that had focus when the key went down. */
  focusedTag?: number;
  /** Pans of a touch surface only. */
  body?: { state?: string; x?: number; y?: number; velocityX?: number; velocityY?: number };
}

/** What the remote needs besides the focus engine. */
export interface RemotePage {
  commit(run: () => void): void;
  setTimer(run: () => void, ms: number): Off;
  report(error: unknown): void;
  /** While a text field is edited: takes a key for the on-screen keyboard, or leaves it to the field. */
  typeKey(key: string, isRepeat: boolean): 'taken' | 'typed' | 'not editing';
  /** Ends an edit that no handler of the back key has ended. */
  endEdit(): boolean;
}

const DIRECTIONS = new Map<string, Direction>([
  ['ArrowUp', 'up'],
  ['ArrowDown', 'down'],
  ['ArrowLeft', 'left'],
  ['ArrowRight', 'right'],
]);
const PAGES = new Map([
  ['PageUp', 'pageUp'],
  ['PageDown', 'pageDown'],
  ['ChannelUp', 'channelUp'],
  ['ChannelDown', 'channelDown'],
]);
const MEDIA = new Map([
  ['MediaPlayPause', 'playPause'],
  // Infrared remotes and those of a television on HDMI have a key for each.
  ['Pause', 'playPause'],
  ['MediaPause', 'playPause'],
  ['MediaRewind', 'rewind'],
  ['MediaTrackPrevious', 'previous'],
]);
/** "Close" is what Linux makes of the back key of infrared remotes and of a television on HDMI. */
const BACK = new Set(['Escape', 'BrowserBack', 'GoBack', 'Close']);
/** The browser moves and scrolls with them by itself, past the engine's focus. In a text field all but Tab are its own. */
const BROWSER_KEYS = new Set(['Tab', ' ', 'Home', 'End']);

const DIGITS = /^([0-9]|Backspace|Delete)$/;

const isRemoteKey = (key: string) =>
  key === 'Enter' || DIRECTIONS.has(key) || PAGES.has(key) || MEDIA.has(key);

const LONG_PRESS_MS = 500;
/** Whoever deletes press by press has pressed some times more before they see that nothing is left. */
const HURRY_MS = 1_000;

interface Subscription<T> {
  root: FocusRoot;
  run: T;
}

interface Press {
  focused: FocusNode | null;
  repeats: number;
  longPressed: boolean;
  stopTimer: Off;
}

/** Turns keys into raw events, moves, presses and back steps. */
export class RemoteControl {
  #listeners: Subscription<(event: RemoteEvent) => void>[] = [];
  #backHandlers: (Subscription<() => boolean> & { place: number })[] = [];
  #digitHandlers: Subscription<(digit: string | null) => boolean>[] = [];
  readonly #presses = new Map<string, Press>();
  /** Keys that went down while a text field was edited; they stay the field's until they come up. */
  readonly #fieldKeys = new Set<string>();
  #isDeleting = false;
  #stopDeletionTimer: Off = () => {};
  readonly #engine;
  readonly #page;
  readonly #isTV;

  constructor(engine: FocusEngine, page: RemotePage, isTV: boolean) {
    this.#engine = engine;
    this.#page = page;
    this.#isTV = isTV;
  }

  subscribe(root: FocusRoot, run: (event: RemoteEvent) => void): Off {
    const subscription = { root, run };
    this.#listeners = [...this.#listeners, subscription];
    return () => {
      this.#listeners = this.#listeners.filter((other) => other !== subscription);
    };
  }

  /** The handler with the highest place is asked first. */
  handleBack(root: FocusRoot, place: number, run: () => boolean): Off {
    const subscription = { root, place, run };
    this.#backHandlers = [...this.#backHandlers, subscription].sort((a, b) => b.place - a.place);
    return () => {
      this.#backHandlers = this.#backHandlers.filter((other) => other !== subscription);
    };
  }

  /** The digits of the remote, whatever has the focus there; null is its delete key. False: there was nothing to delete. */
  handleDigits(root: FocusRoot, run: (digit: string | null) => boolean): Off {
    const subscription = { root, run };
    this.#digitHandlers = [...this.#digitHandlers, subscription];
    return () => {
      this.#digitHandlers = this.#digitHandlers.filter((other) => other !== subscription);
    };
  }

  /** True when the key is the remote's own and nobody else may act on it. */
  keyDown(key: string, isRepeat: boolean): boolean {
    if (BACK.has(key)) {
      if (!isRepeat) this.#back();
      return true;
    }
    if (!this.#isTV) return false;
    if (key === 'Tab') return true;
    // Whoever has gone on to something else means back by it again.
    if (key !== 'Backspace') this.#isDeleting = false;
    let press = this.#presses.get(key);
    if (!press) {
      const typed = this.#type(key, isRepeat);
      if (typed !== 'not editing') this.#fieldKeys.add(key);
      const isOfField = this.#fieldKeys.has(key);
      const isTaken = isOfField ? typed === 'taken' : DIGITS.test(key) && this.#enterDigit(key, isRepeat);
      if (key === 'Backspace') {
        this.#deleteOrGoBack(isOfField || isTaken, isRepeat);
        return !isOfField || isTaken;
      }
      if (isOfField || isTaken) return isTaken;
      if (!isRemoteKey(key)) return BROWSER_KEYS.has(key);
      press = { focused: this.#engine.check(), repeats: 0, longPressed: false, stopTimer: () => {} };
      this.#presses.set(key, press);
      if (key === 'Enter') this.#awaitLongPress(press);
    } else press.repeats += 1;

    const direction = DIRECTIONS.get(key);
    if (direction) this.#direct(direction, press);
    const page = PAGES.get(key);
    if (page) this.#send(page, press);
    return true;
  }

  keyUp(key: string): boolean {
    if (BACK.has(key)) return true;
    this.#fieldKeys.delete(key);
    const press = this.#presses.get(key);
    if (!press) return false;
    this.#presses.delete(key);
    press.stopTimer();
    const media = MEDIA.get(key);
    if (media) this.#send(media, press, 1);
    if (key === 'Enter' && !press.longPressed) this.#select(press);
    return true;
  }

  /** A pointer on TV focuses and presses what is under it. */
  click(node: FocusNode): void {
    if (!this.#engine.isLive(node.root)) return;
    this.#engine.request(node);
    this.#engine.settle();
    this.#press(node);
  }

  /** The window lost the keyboard: releases will not come. */
  forgetPresses(): void {
    for (const press of this.#presses.values()) press.stopTimer();
    this.#presses.clear();
    this.#fieldKeys.clear();
  }

  #type(key: string, isRepeat: boolean) {
    let typed: ReturnType<RemotePage['typeKey']> = 'not editing';
    this.#page.commit(() => {
      typed = this.#page.typeKey(key, isRepeat);
    });
    return typed as ReturnType<RemotePage['typeKey']>;
  }

  #enterDigit(key: string, isRepeat: boolean): boolean {
    const handlers = this.#digitHandlers.filter(({ root }) => this.#engine.isLive(root));
    const digit = key.length === 1 ? key : null;
    // A PIN is covered: nobody would see that a key held too long has come twice.
    if (isRepeat) return handlers.length > 0;
    let isTaken = false;
    this.#page.commit(() => {
      for (const { run } of handlers) {
        this.#call(() => {
          isTaken = run(digit) || isTaken;
        });
      }
    });
    return isTaken;
  }

  /** Many remotes have no other key to go back with. */
  #deleteOrGoBack(hasDeleted: boolean, isRepeat: boolean): void {
    if (hasDeleted || this.#isDeleting) {
      this.#isDeleting = true;
      this.#stopDeletionTimer();
      this.#stopDeletionTimer = this.#page.setTimer(() => {
        this.#isDeleting = false;
      }, HURRY_MS);
    } else if (!isRepeat) this.#back();
  }

  #direct(direction: Direction, press: Press): void {
    const engine = this.#engine;
    const holder = engine.check();
    const target = engine.target(direction);
    this.#send(direction, { ...press, focused: holder });
    engine.settle();
    if (target && engine.holder === holder) engine.moveTo(target, direction);
  }

  #send(eventType: string, press: Press, action: 0 | 1 | 2 = press.repeats ? 2 : 0): void {
    // What is sent on release is one event, however long the key was held.
    const repeatCount = action === 1 ? 0 : press.repeats;
    const event: RemoteEvent = { eventType, eventKeyAction: action, repeatCount };
    if (press.focused) event.focusedTag = press.focused.tag;
    const listeners = this.#listeners.filter(({ root }) => this.#engine.isLive(root));
    this.#page.commit(() => {
      for (const { run } of listeners) this.#call(() => run({ ...event }));
    });
  }

  #awaitLongPress(press: Press): void {
    press.stopTimer = this.#page.setTimer(() => {
      const { focused } = press;
      if (!focused?.props.onLongPress || focused.props.unpressable || this.#engine.holder !== focused) return;
      press.longPressed = true;
      this.#page.commit(() => this.#call(() => focused.props.onLongPress?.({ target: focused.view })));
    }, LONG_PRESS_MS);
  }

  #select(press: Press): void {
    const { focused } = press;
    const heldThroughout = focused !== null && this.#engine.holder === focused;
    this.#send('select', press, 1);
    if (heldThroughout && this.#engine.canTake(focused)) this.#press(focused);
  }

  #press(node: FocusNode): void {
    if (!node.mounted || node.props.unpressable) return;
    this.#page.commit(() => this.#call(() => node.props.onPress?.({ target: node.view })));
  }

  #back(): void {
    const engine = this.#engine;
    const handlers = this.#backHandlers.filter(({ root }) => engine.isLive(root));
    this.#page.commit(() => {
      let consumed = false;
      for (const { run } of handlers) {
        this.#call(() => {
          consumed = run() === true;
        });
        if (consumed) return;
      }
      if (!this.#page.endEdit()) engine.backRoot?.onBack?.();
    });
  }

  #call(run: () => void): void {
    try {
      run();
    } catch (error) {
      this.#page.report(error);
    }
  }
}

import type { Page } from 'playwright';
import type { ExpectStatic } from 'vitest';
import type { RemoteInHand } from './RemoteInHand';
import type { Viewer } from './Viewer';

/** Of the bar, in seconds. */
const STEP = 10;

/** A person who looks for a place in a film or a recording: the picture must show what the bar says. */
export class SeekBar {
  readonly #page: Page;
  readonly #remote: RemoteInHand;
  readonly #viewer: Viewer;
  readonly #expect: ExpectStatic;

  constructor(home: { page: Page; remote: RemoteInHand; viewer: Viewer }, expect: ExpectStatic) {
    this.#page = home.page;
    this.#remote = home.remote;
    this.#viewer = home.viewer;
    this.#expect = expect;
  }

  /** What the bar says, in seconds. */
  place(): Promise<number> {
    return this.#read('player-current-time');
  }

  /** Of all that plays. */
  length(): Promise<number> {
    return this.#read('player-end-time');
  }

  /** With a step of the bar for each press. */
  async move(seconds: number): Promise<void> {
    const bar = this.#page.getByTestId('player-seek-bar');
    const reach = async () => {
      const focus = await this.#page.evaluate(() => document.activeElement?.ariaLabel);
      const isAtBar = () => bar.evaluate((element) => element === document.activeElement).catch(() => false);
      if (focus === 'Pause') await this.#remote.press('ArrowDown');
      else if (!(await isAtBar())) await this.#remote.press('Enter');
      return isAtBar();
    };
    await this.#expect.poll(reach, { timeout: 60_000 }).toBe(true);
    const key = seconds > 0 ? 'ArrowRight' : 'ArrowLeft';
    await this.#remote.press(...Array(Math.round(Math.abs(seconds) / STEP)).fill(key), 'Enter');
  }

  /** The picture shows the second of the minute, and the bar says the same. */
  async shows(from: number, to: number): Promise<void> {
    const start = performance.now();
    const isThere = async () => {
      const second = (await this.#viewer.look())?.second ?? Number.NaN;
      const place = await this.place();
      const difference = (((place - second) % 60) + 60) % 60;
      // It goes on while a slow machine looks for its picture.
      const latest = to + (performance.now() - start) / 1000;
      return place >= from && place <= latest && (difference < 3 || difference > 57);
    };
    await this.#expect.poll(isThere, { timeout: 60_000, message: `${from} to ${to}` }).toBe(true);
    this.#expect(await this.#page.getByTestId('player-failure').count()).toBe(0);
  }

  async #read(part: string): Promise<number> {
    const text = this.#page.getByTestId(part);
    if (!(await text.isVisible())) await this.#remote.press('Enter');
    // It goes by itself, perhaps just now.
    const shown = await text.textContent({ timeout: 500 }).catch(() => null);
    const parts = (shown ?? '?').split(':').map(Number);
    return parts.reduce((seconds, part) => seconds * 60 + part, 0);
  }
}

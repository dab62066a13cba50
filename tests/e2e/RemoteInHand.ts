import type { Page } from 'playwright';
import type { ExpectStatic } from 'vitest';

/** What the icons of the keyboard on the screen are called: its return key shows a tick. */
const RETURN = 'check';
/** In its place on the keyboard of a search field. */
const SEARCH = 'search';
const SHIFT = 'keyboard_capslock';
const SPACE = 'space_bar';
/** Of a held key. */
const REPEATS_BETWEEN_LOOKS = 10;
/** At the end of what is loaded the focus stands until more is there. */
const MOST_LOOKS = 100;

/** A person with a remote: looks where the focus is, presses a key, and looks again. */
export class RemoteInHand {
  readonly #page;
  readonly #expect;

  /** Tests that run side by side each have an `expect` of their own. */
  constructor(page: Page, expect: ExpectStatic) {
    this.#page = page;
    this.#expect = expect;
  }

  async waitFor(name: string): Promise<void> {
    await this.#expect.poll(this.#focused, { timeout: 60_000 }).toBe(name);
  }

  async press(...keys: string[]): Promise<void> {
    for (const key of keys) await this.#page.keyboard.press(key);
  }

  /** Once the focus is there. */
  async select(name: string): Promise<void> {
    await this.waitFor(name);
    await this.press('Enter');
  }

  /** Keeps on in one direction until the focus is there. */
  async moveTo(direction: 'Up' | 'Down' | 'Left' | 'Right', name: string): Promise<void> {
    const way = [await this.#focused()];
    while (way.at(-1) !== name) {
      await this.press(`Arrow${direction}`);
      const next = await this.#focused();
      if (next === way.at(-1)) throw new Error(`${direction} does not lead to ${name}: ${way.join(', ')}`);
      way.push(next);
    }
  }

  /** Keeps the key down until the focus is there, for as long as it moves. */
  async hold(key: string, name: string): Promise<void> {
    let stood = 0;
    for (
      let [last, now] = ['', await this.#focused()];
      now !== name;
      [last, now] = [String(now), await this.#focused()]
    ) {
      stood = now === last ? stood + 1 : 0;
      if (stood > MOST_LOOKS) throw new Error(`${key} does not lead to ${name}, but to ${now}`);
      await Promise.all(Array.from({ length: REPEATS_BETWEEN_LOOKS }, () => this.#page.keyboard.down(key)));
    }
    await this.#page.keyboard.up(key);
  }

  /** Fills the focused field, with a real keyboard or key by key on that of the screen. */
  async fill(text: string, keyboard: 'real' | 'on screen'): Promise<void> {
    const board = this.#page.getByTestId('on-screen-keyboard');
    await this.press('Enter');
    await board.waitFor();
    if (keyboard === 'real') {
      await this.#page.keyboard.type(text);
      await this.press('Escape');
    } else {
      const keys = text.match(/^https?:\/\/|./g)?.map((key) => (key === ' ' ? SPACE : key)) ?? [];
      const hasReturn = await board.getByText(RETURN, { exact: true }).count();
      for (const label of [...keys, hasReturn ? RETURN : SEARCH]) {
        if (!(await board.getByText(label, { exact: true }).count())) await this.#pressOnScreen(SHIFT);
        await this.#pressOnScreen(label);
      }
    }
    await board.waitFor({ state: 'hidden' });
  }

  readonly #focused = (): Promise<string | null | undefined> =>
    this.#page.evaluate(() => {
      const element = document.activeElement;
      return element === document.body ? null : (element?.ariaLabel ?? element?.textContent);
    });

  async #pressOnScreen(label: string): Promise<void> {
    for (let keys = await this.#wayTo(label); keys.length > 0; keys = await this.#wayTo(label)) {
      await this.press(...keys);
    }
    await this.press('Enter');
  }

  /** As the eye finds it: first the row of the wanted key, then its place in there, over an edge where that is nearer. */
  #wayTo(label: string): Promise<string[]> {
    return this.#page.getByTestId('on-screen-keyboard').evaluate((board, wanted) => {
      const rows: Element[][] = [];
      const tops: number[] = [];
      for (const key of board.querySelectorAll('[data-key]')) {
        const { top } = key.getBoundingClientRect();
        if (!tops.includes(top)) rows[tops.push(top) - 1] = [];
        rows[tops.indexOf(top)]?.push(key);
      }
      const placeOf = (isIt: (key: Element) => boolean) => {
        const row = rows.findIndex((keys) => keys.some(isIt));
        if (row < 0) throw new Error(`The keyboard on the screen has no ${wanted}`);
        return { row, column: rows[row]?.findIndex(isIt) ?? 0 };
      };
      const way = (from: number, to: number, count: number, forward: string, back: string) => {
        const ahead = (to - from + count) % count;
        return ahead <= count / 2 ? Array(ahead).fill(forward) : Array(count - ahead).fill(back);
      };
      const from = placeOf((key) => key.matches('[data-key=chosen]'));
      const to = placeOf((key) => key.textContent === wanted);
      if (to.row !== from.row) return way(from.row, to.row, rows.length, 'ArrowDown', 'ArrowUp');
      return way(from.column, to.column, rows[to.row]?.length ?? 1, 'ArrowRight', 'ArrowLeft');
    }, label);
  }
}

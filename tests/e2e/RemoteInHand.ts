import type { Page } from 'playwright';
import type { ExpectStatic } from 'vitest';

/** The return key of the keyboard on the screen shows a tick. */
const RETURN = 'check';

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
    await this.#expect.poll(this.#focused, { timeout: 20_000 }).toBe(name);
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

  /** Fills the focused field, with a real keyboard or key by key on that of the screen. */
  async fill(text: string, keyboard: 'real' | 'on screen'): Promise<void> {
    const board = this.#page.getByTestId('on-screen-keyboard');
    await this.press('Enter');
    await board.waitFor();
    if (keyboard === 'real') {
      await this.#page.keyboard.type(text);
      await this.press('Escape');
    } else {
      for (const label of [...(text.match(/^http:\/\/|./g) ?? []), RETURN]) await this.#pressOnScreen(label);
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

  /** As the eye finds it: first the row of the wanted key, then its place in there. */
  #wayTo(label: string): Promise<string[]> {
    return this.#page.getByTestId('on-screen-keyboard').evaluate((board, wanted) => {
      const keys = [...board.children].map((element) => {
        const isChosen = getComputedStyle(element).borderTopColor !== 'rgba(0, 0, 0, 0)';
        return { isChosen, text: element.textContent, row: element.getBoundingClientRect().top };
      });
      const from = keys.findIndex(({ isChosen }) => isChosen);
      const to = keys.findIndex(({ text }) => text === wanted);
      if (to < 0) throw new Error(`The keyboard on the screen has no ${wanted}`);
      const rows = [...new Set(keys.map(({ row }) => row))];
      const rowOf = (index: number) => rows.indexOf(keys[index]?.row ?? Number.NaN);
      const down = rowOf(to) - rowOf(from);
      if (down !== 0) return Array(Math.abs(down)).fill(down > 0 ? 'ArrowDown' : 'ArrowUp');
      return Array(Math.abs(to - from)).fill(to > from ? 'ArrowRight' : 'ArrowLeft');
    }, label);
  }
}

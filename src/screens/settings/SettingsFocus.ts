import { requestTvFocus } from '../../tv/focus/focusTvTargetAfterScroll';
import { isFocusNowhere, type TvElement, tagOf } from '../../ui/ui';
import { SETTINGS_CATEGORIES, type SettingsCategoryId } from './settingsCategories';

export const categoryKey = (category: SettingsCategoryId) => `category:${category}`;
export const rowKey = (row: string) => `row:${row}`;
/** The choice that takes the focus when a list of choices opens. */
export const ENTRY_OPTION_KEY = 'option:entry';
/** Controls of one tile or card: when one of them goes, its neighbours are the next best. */
export const controlId = (tile: string, control: string) => `${tile}#${control}`;

const firstRowKey = (category: SettingsCategoryId) => rowKey(SETTINGS_CATEGORIES[category].firstRow);
const tileOf = (key: string) => key.slice(0, key.lastIndexOf('#') + 1);

/**
 * Where the remote's focus belongs in the settings. Rows, choices and buttons come and go with what people press;
 * whoever presses says what is wanted next, and `settle` gives it the focus as soon as it is drawn.
 */
export class SettingsFocus {
  /** What people see; a row's key says what it is, not what it is called in today's language. */
  category: SettingsCategoryId = 'playlists';
  readonly #elements;
  #wanted: string | null = null;
  /** What has focus in the settings, or had it when it went. */
  #holder: unknown = null;
  /** Its key, and that of the last row. */
  #held: string | null = null;
  #row: string | null = null;

  /** The mounted ones that can take focus, by key. */
  constructor(elements: ReadonlyMap<string, TvElement>) {
    this.#elements = elements;
  }

  get row(): string | null {
    return this.#row;
  }

  get heldCategory(): SettingsCategoryId | undefined {
    const isHeld = (category: string) => categoryKey(category as SettingsCategoryId) === this.#held;
    return Object.keys(SETTINGS_CATEGORIES).find(isHeld) as SettingsCategoryId | undefined;
  }

  notice(element: unknown): void {
    const found = [...this.#elements].find(([, mounted]) => mounted === element);
    this.#holder = element;
    this.#held = found?.[0] ?? null;
    if (this.#held?.startsWith('row:')) this.#row = this.#held;
  }

  /** Focus has gone elsewhere, or with its element. What is wanted next may not be drawn yet. */
  leave(): void {
    if (isFocusNowhere()) {
      if (!this.#wanted) this.settle();
      return;
    }
    this.#holder = null;
    this.#held = null;
  }

  want(key: string | null): void {
    this.#wanted = key;
  }

  wantFirstRow(): void {
    this.#wanted = firstRowKey(this.category);
  }

  /** The row that people were on, else the category. */
  focusPrimary(): void {
    if (!this.#take(this.#row)) this.#take(categoryKey(this.category));
  }

  /** To be called when what was changed is drawn. */
  settle(): void {
    const wanted = this.#wanted;
    this.#wanted = null;
    if (this.#take(wanted) || !this.#hasLostFocus()) return;
    const tile = this.#row && tileOf(this.#row);
    const neighbour = tile && [...this.#elements.keys()].find((key) => key.startsWith(tile));
    const substitutes = [this.#row, neighbour, firstRowKey(this.category), categoryKey(this.category)];
    substitutes.some((key) => this.#take(key));
  }

  /** A dialog over the settings gives the focus back by itself. */
  #hasLostFocus(): boolean {
    return this.#holder !== null && tagOf(this.#holder) === undefined && isFocusNowhere();
  }

  readonly #take = (key: string | null | undefined): boolean => {
    const element = key ? this.#elements.get(key) : undefined;
    requestTvFocus(element);
    return element !== undefined;
  };
}

import type { Off } from '../../native/off';

export type TextField = HTMLInputElement | HTMLTextAreaElement;

/** The on-screen keyboard, which hears the D-pad before anybody else. False leaves the key to the field. */
export type KeyboardKeys = (key: string, isRepeat: boolean) => boolean;

/** Which text field is edited on TV; the on-screen keyboard follows it. */
class TextEditing {
  field: TextField | null = null;
  /** The on-screen keyboard sends the field a key at this moment. */
  isTyping = false;
  keys: KeyboardKeys = () => false;
  readonly #listeners = new Set<() => void>();

  begin(field: TextField): void {
    if (this.field === field) return;
    this.field = field;
    for (const run of this.#listeners) run();
  }

  end(): boolean {
    if (!this.field) return false;
    this.field = null;
    for (const run of this.#listeners) run();
    return true;
  }

  typeKey(key: string, isRepeat: boolean): 'taken' | 'typed' | 'not editing' {
    // In an empty field it has nothing to delete, and many remotes have no other key to go back with.
    if (!this.field || (key === 'Backspace' && !this.field.value)) return 'not editing';
    return this.keys(key, isRepeat) ? 'taken' : 'typed';
  }

  subscribe = (run: () => void): Off => {
    this.#listeners.add(run);
    return () => this.#listeners.delete(run);
  };
}

export const textEditing = new TextEditing();

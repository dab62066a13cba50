import type { Off } from '../off';

/** Draws the keys while a field is edited; it hears the D-pad before anybody else. */
export interface KeyboardView {
  /** False leaves the key to the field. */
  press(key: string): boolean;
}

/** Which text field is edited on TV. The on-screen keyboard follows it. */
class TextEditing {
  field: HTMLInputElement | HTMLTextAreaElement | null = null;
  /** The on-screen keyboard is typing into the field at this moment. */
  isTyping = false;
  view: KeyboardView | null = null;
  private listeners = new Set<(isEditing: boolean) => void>();

  begin(field: HTMLInputElement | HTMLTextAreaElement): void {
    if (this.field === field) return;
    this.field = field;
    this.announce();
  }

  end(): boolean {
    if (!this.field) return false;
    this.field = null;
    this.announce();
    return true;
  }

  typeKey(key: string): 'taken' | 'typed' | 'not editing' {
    if (!this.field) return 'not editing';
    return this.view?.press(key) ? 'taken' : 'typed';
  }

  subscribe(run: (isEditing: boolean) => void): Off {
    this.listeners.add(run);
    return () => this.listeners.delete(run);
  }

  private announce(): void {
    for (const run of this.listeners) run(this.field !== null);
  }
}

export const textEditing = new TextEditing();

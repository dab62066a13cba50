interface Expectation {
  stored: readonly string[];
  /** What was on its way. */
  wanted: (readonly string[])[];
}

/** What the app has promised to keep, and where it did not. */
export class Promises {
  readonly broken: string[] = [];
  /** A value that may stand in any place for the time being, by name. */
  readonly alwaysRight = new Map<string, string>();
  readonly #expected = new Map<string, Expectation>();

  /** From now on the former value is right, and this one. */
  wants(name: string, value: readonly string[]): void {
    this.#expected.get(name)?.wanted.push(value);
  }

  has(name: string, value: readonly string[]): void {
    const { stored, wanted } = this.#expected.get(name) ?? { stored: value, wanted: [] };
    const isRight = (part: string, place: number) =>
      part === stored[place] ||
      part === this.alwaysRight.get(name) ||
      wanted.some((next) => part === next[place]);
    if (!value.every(isRight)) {
      this.broken.push(
        `${name} is ${value.join()} where ${stored.join()} was stored and ${wanted.join(' or ') || 'nothing'} wanted`,
      );
    }
    this.#expected.set(name, { stored: value, wanted: [] });
  }
}

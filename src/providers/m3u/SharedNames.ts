import { fingerprintNumber } from '../../core/fingerprint';
import type { M3UEntryInfo } from './parseExtinfLine';

/** One map of half a million names would hold up the screen each time it grows. */
const GROUPS = 65_536;

/**
 * The "tvg-name"s that several entries of a playlist have in common, though each has another name of its own: channels
 * could not be told apart by them.
 */
export class SharedNames {
  readonly #shared = new Set<number>();
  /** Each "tvg-name", followed by the own name of the first entry that has it. */
  readonly #firstNames: number[][] = [];
  /** Entries had a name in common that is not their own, before that was known. */
  cameLate = false;

  /** To be called with each entry before its name is asked for. */
  take(info: M3UEntryInfo): void {
    const tvgName = info.tvgName?.trim();
    if (!tvgName) return;
    const name = fingerprintNumber(tvgName);
    const ownName = info.name === tvgName ? name : fingerprintNumber(info.name);
    const group = this.#firstNames[name % GROUPS] ?? [];
    this.#firstNames[name % GROUPS] = group;
    let index = 0;
    while (index < group.length && group[index] !== name) index += 2;
    if (index === group.length) group.push(name, ownName);
    else if (group[index + 1] !== ownName && !this.#shared.has(name)) {
      this.#shared.add(name);
      this.cameLate ||= group[index + 1] !== name;
    }
  }

  has(tvgName: string): boolean {
    return this.#shared.size > 0 && this.#shared.has(fingerprintNumber(tvgName));
  }
}

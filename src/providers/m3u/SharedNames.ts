import { fingerprintNumber } from '../../core/fingerprint';
import { NumberPairs } from './NumberPairs';
import type { M3UEntryInfo } from './parseExtinfLine';

/**
 * The "tvg-name"s that several entries of a playlist have in common, though each has another name of its own: channels
 * could not be told apart by them.
 */
export class SharedNames {
  readonly #shared = new Set<number>();
  /** Each "tvg-name", followed by the own name of the first entry that has it. */
  readonly #firstNames = new NumberPairs();
  /** Entries had a name in common that is not their own, before that was known. */
  cameLate = false;

  /** To be called with each entry before its name is asked for. */
  take(info: M3UEntryInfo): void {
    const tvgName = info.tvgName?.trim();
    if (!tvgName) return;
    const name = fingerprintNumber(tvgName);
    const ownName = info.name === tvgName ? name : fingerprintNumber(info.name);
    const firstOwnName = this.#firstNames.add(name, ownName);
    if (firstOwnName === undefined || firstOwnName === ownName || this.#shared.has(name)) return;
    this.#shared.add(name);
    this.cameLate ||= firstOwnName !== name;
  }

  has(tvgName: string): boolean {
    return this.#shared.size > 0 && this.#shared.has(fingerprintNumber(tvgName));
  }
}

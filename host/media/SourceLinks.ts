/** Of a live stream the oldest pieces are forgotten; a film of a whole day has fewer. */
const MOST_LINKS = 100_000;

/** Numbers and addresses that were named in the same time. */
class Generation {
  readonly numbers = new Map<string, number>();
  readonly addresses = new Map<number, string>();
}

/** The addresses that a source leads to. Players get a number in place of each, the same one each time. */
export class SourceLinks {
  /** All at once: to look for the oldest of many again and again would take a long playlist half a minute. */
  #young = new Generation();
  #old = new Generation();
  #last = 0;

  numberOf({ href }: Pick<URL, 'href'>): number {
    const number = this.#young.numbers.get(href) ?? this.#old.numbers.get(href) ?? ++this.#last;
    this.#renew(href, number);
    return number;
  }

  /** Where "12.ts" leads, or "12/video/3.m4s" below the folder 12; null for everything else. */
  find(name: string): URL | null {
    const [, digits, slash, rest = ''] = /^(\d+)(?:\.\w+|(\/)(.*))$/s.exec(name) ?? [];
    const number = Number(digits);
    const address = this.#young.addresses.get(number) ?? this.#old.addresses.get(number);
    if (address === undefined) return null;
    this.#renew(address, number);
    if (!slash) return new URL(address);
    const url = new URL(`./${rest}`, address);
    return address.endsWith('/') && url.href.startsWith(address) ? url : null;
  }

  /** What is named or asked for again stays. */
  #renew(address: string, number: number): void {
    this.#young.numbers.set(address, number);
    this.#young.addresses.set(number, address);
    if (this.#young.numbers.size < MOST_LINKS) return;
    this.#old = this.#young;
    this.#young = new Generation();
  }
}

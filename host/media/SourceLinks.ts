/** Of a live stream the oldest pieces are forgotten; a film of a whole day has fewer. */
const MOST_LINKS = 100_000;

/** The addresses that a source leads to. Players get a number in place of each, the same one each time. */
export class SourceLinks {
  readonly #numbers = new Map<string, number>();
  readonly #addresses = new Map<number, string>();
  #last = 0;

  numberOf({ href }: URL): number {
    const number = this.#numbers.get(href) ?? ++this.#last;
    this.#addresses.set(number, href);
    this.#renew(href, number);
    if (this.#numbers.size > MOST_LINKS) {
      const [oldest, itsNumber] = this.#numbers.entries().next().value!;
      this.#numbers.delete(oldest);
      this.#addresses.delete(itsNumber);
    }
    return number;
  }

  /** Where "12.ts" leads, or "12/video/3.m4s" below the folder 12; null for everything else. */
  find(name: string): URL | null {
    const [, digits, slash, rest = ''] = /^(\d+)(?:\.\w+|(\/)(.*))$/s.exec(name) ?? [];
    const number = Number(digits);
    const address = this.#addresses.get(number);
    if (address === undefined) return null;
    this.#renew(address, number);
    if (!slash) return new URL(address);
    const url = new URL(`./${rest}`, address);
    return address.endsWith('/') && url.href.startsWith(address) ? url : null;
  }

  /** What is named or asked for again will be forgotten last. */
  #renew(address: string, number: number): void {
    this.#numbers.delete(address);
    this.#numbers.set(address, number);
  }
}

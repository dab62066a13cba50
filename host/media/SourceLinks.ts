/** Of a live stream the oldest pieces are forgotten; a film of a whole day has fewer. */
const MOST_LINKS = 100_000;

/** Words with which a player asks for the next version of a live playlist. */
const PLAYLIST_QUESTION = /^_HLS_/;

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

  nameOf(url: Pick<URL, 'href'>, ending: string): string {
    return `${this.numberOf(url)}.${ending}`;
  }

  /** Players put the rest of the way behind it. */
  nameOfFolder(url: URL): string {
    return `${this.numberOf(url)}/`;
  }

  numberOf({ href }: Pick<URL, 'href'>): number {
    const number = this.#young.numbers.get(href) ?? this.#old.numbers.get(href) ?? ++this.#last;
    this.#renew(href, number);
    return number;
  }

  /** Where "12.ts" leads, or "12/video/3.m4s" below the folder 12; null for everything else. */
  find(name: string, query = new URLSearchParams()): URL | null {
    const [, digits, slash, rest = ''] = /^(\d+)(?:\.\w+|(\/)(.*))$/s.exec(name) ?? [];
    const number = Number(digits);
    const address = this.#young.addresses.get(number) ?? this.#old.addresses.get(number);
    if (address === undefined) return null;
    this.#renew(address, number);
    if (!slash) return withPlaylistQuestion(new URL(address), query);
    const url = new URL(`./${rest}`, address);
    if (!address.endsWith('/') || !url.href.startsWith(address)) return null;
    url.search = query.toString();
    return url;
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

function withPlaylistQuestion(url: URL, query: URLSearchParams): URL {
  for (const [word, value] of query) if (PLAYLIST_QUESTION.test(word)) url.searchParams.set(word, value);
  return url;
}

import type { ServerResponse } from 'node:http';
import type { CatalogueEntry } from './catalogue';
import type { StreamAddress } from './streamAddress';

interface SentOn {
  entry: CatalogueEntry;
  address: StreamAddress;
  /** Until then it must be asked for. */
  endsAt: number;
}

const FORM = /^\/(?:auth|vauth|tsauth)\/(?<token>\w+)(?:\/(?<part>.+))?$/;
/** In which a stream must begin. */
const START_MS = { channel: 5_000, film: 60_000 };
/** A channel in pieces of which nobody asks for one any more. */
const PAUSE_MS = 30_000;

/** Whether a redirect has led there. */
export const isSentOn = ({ pathname, search }: URL) => FORM.test(pathname) || /[?&]token=\d+$/.test(search);

/** The addresses that last for seconds to which servers send their viewers on, on another host. */
export class StreamTokens {
  readonly #sentOn = new Map<string, SentOn>();
  readonly #host: string;
  #issued = 0;

  constructor(origin: string) {
    this.#host = origin.replace('127.0.0.1', 'localhost');
  }

  sendOn(response: ServerResponse, entry: CatalogueEntry, address: StreamAddress): void {
    this.#issued += 1;
    const token = `t${this.#issued.toString(36).padStart(9, '0')}`;
    const isChannel = entry.kind !== 'film' && !address.archive;
    const folder = isChannel ? 'auth' : address.archive ? 'tsauth' : 'vauth';
    this.#sentOn.set(token, {
      entry,
      address: { ...address, folder: `${token}/`, viewer: token },
      endsAt: performance.now() + START_MS[isChannel ? 'channel' : 'film'],
    });
    response.writeHead(302, { Location: `${this.#host}/${folder}/${token}` }).end();
  }

  sendToOtherServer(response: ServerResponse, url: URL): void {
    const address = `${this.#host}${url.pathname}?token=${Date.now()}`;
    response.writeHead(302, { Location: address }).end();
  }

  /** Null for an address that is over, undefined for one of another form. */
  find({ pathname }: URL): Pick<SentOn, 'entry' | 'address'> | null | undefined {
    const { token = '', part = '' } = FORM.exec(pathname)?.groups ?? {};
    if (!token) return undefined;
    const known = this.#sentOn.get(token);
    if (!known || known.endsAt < performance.now()) return null;
    const { entry, address } = known;
    if (entry.kind === 'film' || address.archive) known.endsAt = Number.POSITIVE_INFINITY;
    else if (address.ending === 'm3u8') known.endsAt = performance.now() + PAUSE_MS;
    return { entry, address: { ...address, part } };
  }
}

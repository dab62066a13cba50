import type { IncomingMessage, ServerResponse } from 'node:http';
import { AirClock } from '../media/AirClock';
import type { ArchiveFaults } from '../media/archive';
import { ARCHIVES_TO_TRY } from '../media/archivesToTry';
import type { StreamSource } from '../media/StreamSource';
import { CHANNELS_TO_TRY, FILMS_TO_TRY, type StreamName } from '../media/streamsToTry';
import { notice, pastProgramme, usualChannel, usualFilm } from '../media/usualStreams';
import { AccountConnections } from './AccountConnections';
import type { CatalogueEntry } from './catalogue';
import { sendText } from './reply';
import type { StreamAddress } from './streamAddress';

export interface Connection {
  /** The name of the channel or film. An episode is called by its series, season and number. */
  title: string;
  /** What of the stream is being sent; empty for its own address. */
  part: string;
}

/** As many recordings are kept in memory as somebody zaps through. */
const KEPT_SOURCES = 60;

const ARCHIVES = new Map<string, ArchiveFaults>(Object.entries(ARCHIVES_TO_TRY));
const STREAMS_TO_TRY = new Map<string, { source(title: string): StreamSource }>(
  Object.entries({ ...CHANNELS_TO_TRY, ...FILMS_TO_TRY }),
);

/** Sends what lies behind the addresses of a provider's catalogue, and knows who is watching. */
export class ProviderStreams {
  account = new AccountConnections();
  readonly #air = new AirClock();
  readonly #connections = new Map<ServerResponse, Connection>();
  readonly #sources = new Map<string, StreamSource>();

  /** Those that are open now. A stream in pieces has none between two of them. */
  get connections(): readonly Connection[] {
    return [...this.#connections.values()];
  }

  /** Everything that is being sent breaks off, as where a router starts anew. */
  cut(): void {
    for (const response of this.#connections.keys()) response.destroy();
  }

  /** Live streams run so many times as fast as the clock. */
  set speed(speed: number) {
    this.#air.speed = speed;
  }

  /** Makes the files of the named streams to try, or of all, so that nobody has to wait for them. */
  async prepare(...names: StreamName[]): Promise<void> {
    const wanted = names.length > 0 ? names : [...STREAMS_TO_TRY.keys()];
    await Promise.all(wanted.map((name) => this.#streamToTry(name)?.prepare?.()));
  }

  async answer(
    request: IncomingMessage,
    response: ServerResponse,
    entry: CatalogueEntry,
    address: StreamAddress,
  ): Promise<void> {
    const { part, id, archive, folder = `${id}/` } = address;
    if (archive && archive.startMs > Date.now())
      return sendText(response, 'This has not been sent yet', 'text/plain', 404);
    const source = this.#sourceOf(entry, address);
    const viewer = source.isInPieces ? (address.viewer ?? entry.title) : response;
    const hasRoom = await this.account.admit(response, viewer);
    if (response.destroyed) return;
    if (!hasRoom) return sendText(response, 'Too many connections', 'text/plain', 403);

    this.#connections.set(response, { title: entry.title, part });
    response.once('close', () => this.#connections.delete(response));
    await source.answer({ request, response, part, folder, airTime: this.#air.now });
  }

  #sourceOf({ kind, title, isNotice }: CatalogueEntry, address: StreamAddress): StreamSource {
    const { ending, part, archive, archiveFaults } = address;
    const toTry = this.#streamToTry(title);
    if (toTry) return toTry;
    if (isNotice) {
      const form = ending === 'm3u8' ? 'pieces' : 'stream';
      return this.#remember(`${title} in ${form}`, () => notice(title, form));
    }
    if (kind === 'film') {
      const container = ending === 'mkv' ? 'mkv' : 'mp4';
      return this.#remember(`${title}.${container}`, () => usualFilm(title, container));
    }
    if (archive) {
      const faults = ARCHIVES.get(title) ?? archiveFaults;
      const key = `${title} ${archive.startMs} ${archive.seconds} ${faults?.sendsPartsFrom}`;
      return this.#remember(key, () => pastProgramme(title, archive, faults));
    }
    const form = ending === 'm3u8' || part ? 'pieces' : 'stream';
    return this.#remember(`${title} in ${form}`, () => usualChannel(title, form));
  }

  #streamToTry(name: string): StreamSource | undefined {
    const stream = STREAMS_TO_TRY.get(name);
    return stream && this.#remember(name, () => stream.source(name));
  }

  #remember(key: string, create: () => StreamSource): StreamSource {
    const source = this.#sources.get(key) ?? create();
    this.#sources.set(key, source);
    const [oldest = ''] = this.#sources.keys();
    if (this.#sources.size > KEPT_SOURCES) this.#sources.delete(oldest);
    return source;
  }
}

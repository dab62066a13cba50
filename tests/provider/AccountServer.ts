import type { IncomingMessage, ServerResponse } from 'node:http';
import type { Catalogue, CatalogueEntry } from './catalogue';
import type { Firewall } from './Firewall';
import type { ProviderStreams } from './ProviderStreams';
import { PANELS, type Panel, type PanelKind } from './panels';
import { playlist, xmltv } from './playlist';
import { RequestPace } from './RequestPace';
import { jsonArray } from './reply';
import { StreamTokens } from './StreamTokens';
import { parseStreamAddress, type StreamAddress } from './streamAddress';
import { type Account, xtreamReply } from './xtream';

const DAY_MS = 86_400_000;
const REQUESTS_PER_SECOND = 20;
const WAITING_ROOM = 8;
const NOT_FOUND = '<html><head><title>404 Not Found</title></head><body>404 Not Found</body></html>';

export interface AccountServerOptions {
  panel: PanelKind;
  /** It answers nothing more to a household that asks without a rest, and not all of many requests at once. */
  isGuarded?: boolean;
  /** It has a guide for many channels and one day in one answer. Hardly any has. */
  hasBatchGuide?: boolean;
  account: Account;
  origin: string;
  /** Gives the account to whoever shows this in place of a login. */
  token: string;
  catalogue(): Catalogue;
  streams: ProviderStreams;
  firewall: Firewall;
  now(): number;
}

/** Writes a long list once for each address, and gives it again and again. */
export type ListWriter = (request: IncomingMessage, parts: () => Iterable<string>) => Buffer;

/** Answers an account as one of the two programs does that nearly all providers run. */
export class AccountServer {
  readonly #tokens: StreamTokens;
  readonly #pace = new RequestPace(REQUESTS_PER_SECOND, WAITING_ROOM);
  readonly #panel: Panel;

  constructor(
    readonly options: AccountServerOptions,
    readonly writeList: ListWriter,
  ) {
    this.#panel = PANELS[options.panel];
    this.#tokens = new StreamTokens(options.origin);
  }

  /** False for the address of something else. */
  async answer(request: IncomingMessage, response: ServerResponse, url: URL): Promise<boolean> {
    const answer = this.#find(request, response, url);
    if (!answer) return false;
    // The web server before the panel knows nothing of its own.
    if (request.method === 'HEAD') response.writeHead(200, { 'Content-Length': 0 }).end();
    else if (this.options.isGuarded && !(await this.#pace.admit())) response.writeHead(503).end();
    else await answer();
    return true;
  }

  #find(request: IncomingMessage, response: ServerResponse, url: URL): (() => unknown) | null {
    const query = url.searchParams;
    switch (url.pathname) {
      case '/player_api.php':
        return () => this.#answerQuestion(request, response, query);
      case '/get.php':
        // Share links have another server.
        if (query.has('token')) return null;
        return () => this.#sendPlaylist(request, response, query);
      case '/xmltv.php':
        return () => this.#sendGuide(request, response, query);
    }
    const [, username, password] = /^\/playlist\/([^/]+)\/([^/]+)\/m3u_plus$/.exec(url.pathname) ?? [];
    if (username && password && this.#panel.hasListsInPaths) {
      const login = { username: decodeURIComponent(username), password: decodeURIComponent(password) };
      return () => this.#sendPlaylist(request, response, new URLSearchParams(login));
    }
    const address = parseStreamAddress(url);
    const archiveFaults = this.#panel.recordings;
    if (address?.login) return () => this.#sendStream(request, response, url, { ...address, archiveFaults });
    const sentOn = this.#tokens.find(url);
    if (sentOn === undefined) return null;
    return () => {
      const isOver = !sentOn || this.options.streams.account.hasCutOff(sentOn.address.viewer);
      if (isOver) return this.#refuse(response, this.#panel.refusals.stream);
      return this.options.streams.answer(request, response, sentOn.entry, sentOn.address);
    };
  }

  #count(): void {
    const { firewall, isGuarded } = this.options;
    if (isGuarded) firewall.countAttack();
    else firewall.count();
  }

  #knows(query: URLSearchParams): boolean {
    const { account, token } = this.options;
    const isLogin = query.get('username') === account.username && query.get('password') === account.password;
    return isLogin || query.get('token') === token;
  }

  #refuse(response: ServerResponse, status: number): unknown {
    if (status === 401 || status === 404) this.#count();
    return response.writeHead(status).end(status === 404 ? NOT_FOUND : undefined);
  }

  /** Without a length and without chunks: whatever has come when the connection closes is the whole. */
  #sendWithoutLength(response: ServerResponse, type: string, body: string | Buffer): unknown {
    response.useChunkedEncodingByDefault = false;
    return response.writeHead(200, { 'Content-Type': type, Connection: 'close' }).end(body);
  }

  #answerQuestion(request: IncomingMessage, response: ServerResponse, query: URLSearchParams): unknown {
    const { account, origin, hasBatchGuide, now } = this.options;
    const { countsQuestions, greetsEndedAccounts, refusals } = this.#panel;
    const send = (body: string | Buffer) => this.#sendWithoutLength(response, 'application/json', body);
    if (countsQuestions) this.#count();
    const hasEnded = account.status !== 'Active';
    if (!this.#knows(query) || (hasEnded && !greetsEndedAccounts)) {
      if (refusals.question !== 200) return this.#refuse(response, refusals.question);
      return send('{"user_info":{"auth":0}}');
    }
    const action = query.get('action');
    const isUnknown = hasEnded || (action === 'get_epg_batch' && !hasBatchGuide);
    const question = isUnknown ? new URLSearchParams() : query;
    const reply = xtreamReply(this.options.catalogue(), account, this.#panel, origin, question, now());
    if ('value' in reply) return send(JSON.stringify(reply.value));
    return send(this.writeList(request, () => jsonArray(reply.list())));
  }

  #sendPlaylist(request: IncomingMessage, response: ServerResponse, query: URLSearchParams): unknown {
    const { account, origin } = this.options;
    if (!this.#knows(query) || account.status !== 'Active')
      return this.#refuse(response, this.#panel.refusals.playlist);
    const login = [account.username, account.password].map(encodeURIComponent).join('/');
    const addressOf = (file: string) => {
      const channel = /^live\/(\d+)\.ts$/.exec(file)?.[1];
      if (!channel) return `${origin}/${file.replace('/', `/${login}/`)}`;
      return `${origin}/${login}/${channel}${this.#panel.hasShortAddresses ? '.ts' : ''}`;
    };
    const body = this.writeList(request, () =>
      playlist(this.options.catalogue(), origin, addressOf, { hasNoCatchup: true }),
    );
    const type = 'application/octet-stream';
    if (!this.#panel.announcesLists) return this.#sendWithoutLength(response, type, body);
    const list = body.subarray(0, -1);
    return response.writeHead(200, { 'Content-Type': type, 'Content-Length': list.length }).end(list);
  }

  #sendGuide(request: IncomingMessage, response: ServerResponse, query: URLSearchParams): unknown {
    const { account, now, catalogue } = this.options;
    if (!this.#knows(query) || account.status !== 'Active')
      return this.#refuse(response, this.#panel.refusals.guide);
    const today = Math.floor(now() / DAY_MS) * DAY_MS;
    const days = Math.max(this.#panel.guideDays, Number(query.get('next_days')));
    const body = this.writeList(request, () =>
      xmltv(catalogue(), today - DAY_MS, today + (1 + days) * DAY_MS),
    );
    return this.#sendWithoutLength(response, 'application/xml', body);
  }

  #sendStream(request: IncomingMessage, response: ServerResponse, url: URL, address: StreamAddress): unknown {
    const { account, streams, catalogue } = this.options;
    const { refusals, hasShortAddresses, greetsEndedAccounts } = this.#panel;
    const { id, part } = address;
    const hasEnded = account.status !== 'Active';
    if (!this.#knows(new URLSearchParams(address.login)) || (hasEnded && greetsEndedAccounts))
      return this.#refuse(response, refusals.stream);
    let entry = catalogue().entry(id);
    if (!entry) return this.#refuse(response, refusals.foreignStream);
    if (!part && !this.#isOffered(address, entry)) {
      // A file that is not there is sent all the same.
      const isNoFile = entry.kind === 'film' && greetsEndedAccounts;
      return isNoFile ? response.writeHead(200).end() : this.#refuse(response, refusals.ending);
    }
    if (hasEnded) entry = { ...entry, title: 'Your account has expired', isNotice: true };
    if (hasShortAddresses) return this.#tokens.sendOn(response, entry, address);
    // Some streams lie on another of the provider's servers.
    const isElsewhere = id % 2 === 1 && !part && !url.searchParams.has('token');
    if (isElsewhere) return this.#tokens.sendToOtherServer(response, url);
    return streams.answer(request, response, entry, address);
  }

  #isOffered({ section, ending }: StreamAddress, { kind, extension }: CatalogueEntry): boolean {
    if (kind === 'film') return ending === extension;
    if (!section) return ending === (this.#panel.hasShortAddresses ? 'ts' : '') || ending === '';
    return ending === extension || ending === 'ts' || ending === 'm3u8';
  }
}

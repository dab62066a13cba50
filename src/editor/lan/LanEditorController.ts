/*
 * Ties one editor session to the native server that carries it, and publishes what the panel
 * shows. `start` obtains a server and builds the session; requests from the server then pass
 * through `#handle`, and a repeating refresh picks up what changed in the session by time alone.
 * Nearly everything that ends the session goes through `stop`, which also raises the generation,
 * so that a start still waiting for its server finds out that it is no longer wanted. `mount` has
 * to come before `start`, and its returned function takes down the subscriptions and the server.
 */
import { createPublishedValue } from '../../core/publishedValue';
import { type AppStateName, appLifecycle } from '../../native/appLifecycle';
import { clock } from '../../native/clock';
import { cryptoService } from '../../native/crypto';
import { type EditorRequest, libraryEditorModule } from '../../native/libraryEditorModule';
import { type NetworkReport, networkState } from '../../native/networkState';
import type { Off } from '../../native/off';
import type { ServedLibrary } from './editorService';
import { handleEditorRequest } from './handleEditorRequest';
import { LanEditorSession, type PendingPairing } from './LanEditorSession';

export interface LanEditorState {
  status: 'unavailable' | 'idle' | 'starting' | 'listening' | 'paired' | 'ended' | 'error';
  /** What the browser opens, while a server runs. */
  baseUrl: string | null;
  /** A browser that waits to be let in. */
  pendingPairing: PendingPairing | null;
}

/**
 * The longest that a lapsed code or session normally stays on the panel, as the session itself
 * tells nobody when its time is up.
 */
const REFRESH_MS = 500;
const REMEMBERED_STOPS = 16;

const NOTHING_OPEN = { baseUrl: null, pendingPairing: null };

/**
 * Opens the library to one browser on the home network for as long as somebody looks at the panel. Whatever changes
 * around it closes the way: another screen, another network, a provider that is gone.
 */
export class LanEditorController {
  readonly published = createPublishedValue<LanEditorState>({
    status: libraryEditorModule ? 'idle' : 'unavailable',
    ...NOTHING_OPEN,
  });
  /** One object for the life of the panel, as the session serves no other. */
  readonly #library: ServedLibrary;
  #isMounted = false;
  #isScreenFocused = false;
  #profileIds: readonly string[] = [];
  /**
   * The last report as a string; undefined until the first one has come.
   */
  #network: string | undefined;
  /** Rises with every start and stop. */
  #generation = 0;
  /**
   * Set from the call of `start` until it settles or is stopped, when there is no session yet that
   * could keep a second start out.
   */
  #isStarting = false;
  #session: LanEditorSession | null = null;
  readonly #recentStops: string[] = [];

  constructor(getLibrary: () => ServedLibrary) {
    // Each member asks `getLibrary` anew, so the session always reaches the current library while
    // the object it knows as its owner stays the same.
    this.#library = {
      get revision() {
        return getLibrary().revision;
      },
      listProviders: () => getLibrary().listProviders(),
      readPage: (...page) => getLibrary().readPage(...page),
      moveBefore: (move) => getLibrary().moveBefore(move),
      setFavorite: (change) => getLibrary().setFavorite(change),
    };
  }

  mount(): Off {
    this.#isMounted = true;
    const offs = [
      libraryEditorModule?.subscribe((event) => {
        if (event.name === 'onLibraryEditorStopped') this.#noteStop(event.serverId);
        // A request that fails is one that the browser gets no answer to.
        else this.#handle(event.request).catch(() => {});
      }),
      appLifecycle.subscribe((state: AppStateName) => {
        if (state !== 'active') this.stop();
      }),
      networkState.subscribe((report) => this.#followNetwork(report)),
      clock.setRepeating(() => this.#refresh(), REFRESH_MS),
    ];
    return () => {
      // Cleared before `stop`, which then closes the server without publishing to a panel that is
      // going away.
      this.#isMounted = false;
      this.stop();
      for (const off of offs) off?.();
    };
  }

  followScreen(isFocused: boolean): void {
    this.#isScreenFocused = isFocused;
    if (!isFocused) this.stop();
  }

  followProfiles(profileIds: readonly string[]): void {
    // Only a loss counts: from a, b to b, c loses a and stops, while from a, b to a, b, c goes on.
    const hasLost = this.#profileIds.some((id) => !profileIds.includes(id));
    this.#profileIds = profileIds;
    if (hasLost) this.stop();
  }

  readonly start = async (): Promise<void> => {
    const server = libraryEditorModule;
    const isFree = !this.#isStarting && !this.#session;
    const isWatched = this.#isMounted && this.#isScreenFocused && appLifecycle.current() === 'active';
    if (!server || !isFree || !isWatched) return;
    // With counts 1 for a start, 2 for a stop and 3 for a new start, the first start wakes up with
    // 1 against 3 and closes only its own server.
    this.#generation += 1;
    const generation = this.#generation;
    this.#isStarting = true;
    this.#publish({ status: 'starting', ...NOTHING_OPEN });
    const settle = (status: 'ended' | 'error') => {
      // A stale start must not touch the state, which by now belongs to a later start or stop.
      if (!this.#isMounted || generation !== this.#generation) return;
      this.#isStarting = false;
      this.#publish({ status, ...NOTHING_OPEN });
    };
    let started: { serverId: string; baseUrl: string } | undefined;
    try {
      started = await server.start();
      const { serverId, baseUrl } = started;
      const isWanted = this.#isMounted && generation === this.#generation;
      // The server can be unwanted for two reasons: something stopped this start while it waited,
      // or the notice that the server stopped came before its id was known here.
      if (!isWanted || this.#recentStops.includes(serverId)) {
        server.stop(serverId).catch(() => {});
        settle('ended');
        return;
      }
      const session = new LanEditorSession({
        serverId,
        host: new URL(baseUrl).host,
        now: clock.monotonicNow,
        randomBytes: cryptoService.randomBytes,
      });
      session.observeOwner(this.#library);
      this.#session = session;
      this.#isStarting = false;
      this.#publish({ status: 'listening', baseUrl, pendingPairing: null });
    } catch {
      // A server that is already running when the session cannot be built, for example because its
      // address names no port, would otherwise be left open with nobody to stop it.
      if (started) server.stop(started.serverId).catch(() => {});
      settle('error');
    }
  };

  readonly stop = (): void => {
    this.#generation += 1;
    this.#isStarting = false;
    const session = this.#session;
    // Cleared before anything else happens, so that requests under way see that their session is
    // no longer current, and a second `stop` does not close the same server twice.
    this.#session = null;
    session?.stop();
    if (this.#isMounted) this.#publish({ status: 'ended', ...NOTHING_OPEN });
    if (session) libraryEditorModule?.stop(session.serverId).catch(() => {});
  };

  readonly approve = (): void => {
    const { pendingPairing } = this.published.get();
    if (!this.#session) {
      this.stop();
      return;
    }
    try {
      // The code may have lapsed since it was published. Then the session approves nothing, and
      // the refresh below takes the old code off the panel.
      if (pendingPairing && this.#session.approve(pendingPairing.pairingId).status === 'approved') {
        this.#publish({ status: 'paired', pendingPairing: null });
      }
      this.#refresh();
    } catch {
      // Without good random numbers nobody gets in.
      this.stop();
    }
  };

  readonly reject = (): void => {
    const { pendingPairing } = this.published.get();
    if (pendingPairing) this.#session?.reject(pendingPairing.pairingId);
    this.#refresh();
  };

  #publish(change: Partial<LanEditorState>): void {
    this.published.set({ ...this.published.get(), ...change });
  }

  #refresh(): void {
    const session = this.#session;
    if (!session) return;
    // Reading `ended` makes the session check its limits first, so this is where a lapse turns
    // into a stop.
    if (session.ended) {
      this.stop();
      return;
    }
    const { pendingPairing } = session;
    // The session builds a new object at each reading, so the ids are compared. Comparing objects
    // would publish twice a second while a code is shown.
    if (pendingPairing?.pairingId !== this.published.get().pendingPairing?.pairingId) {
      this.#publish({ pendingPairing });
    }
  }

  async #handle(request: EditorRequest): Promise<void> {
    const session = this.#session;
    const { serverId, requestId } = request;
    if (!session || serverId !== session.serverId) return;
    // Each await below leaves time for a stop or a new session, so this is asked again after every
    // one of them.
    const isCurrent = () => session === this.#session;
    if (!(await libraryEditorModule?.claimRequest(serverId, requestId))) return;
    if (!isCurrent() || session.ended) return;
    const reply = await handleEditorRequest(request, session, this.#library);
    // Shows a new pairing at once rather than at the next tick. If the request ended the session,
    // this also closes it, and the check below then holds the reply back.
    if (isCurrent()) this.#refresh();
    if (isCurrent()) await libraryEditorModule?.respond(serverId, requestId, reply);
  }

  #noteStop(serverId: string): void {
    // Kept even when no session has this id, since a start may still be waiting to learn it. The
    // seventeenth id pushes out the oldest.
    this.#recentStops.push(serverId);
    if (this.#recentStops.length > REMEMBERED_STOPS) this.#recentStops.shift();
    if (serverId === this.#session?.serverId) this.stop();
  }

  #followNetwork({ type, isConnected, ipAddress }: NetworkReport): void {
    const before = this.#network;
    this.#network = JSON.stringify([type, isConnected, ipAddress]);
    // The first report has nothing to be compared with and so is no change, but one that says
    // there is no connection stops all the same.
    const hasChanged = before !== undefined && before !== this.#network;
    if (isConnected === false || hasChanged) this.stop();
  }
}

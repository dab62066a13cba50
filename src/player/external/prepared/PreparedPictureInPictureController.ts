/*
 * Moves playback between the app's player and the system's small window, and keeps one published
 * value with state, ownership, progress and playback. A start takes a snapshot, has the app pause
 * in exchange for a handoff, lets the device prepare the stream and then opens the window; the end
 * runs the other way, first stopping the device and then returning the handoff. Changes of the
 * player arrive through update() and reports of the device through the listener that mount() adds.
 * Since nearly every step waits, a request counter, the session object and its token decide
 * whether a late result still counts.
 */
import type { TranslationKey } from '../../../core/i18n/resources';
import { logger } from '../../../core/logging/logger';
import { createPublishedValue } from '../../../core/publishedValue';
import { clock } from '../../../native/clock';
import type { Off } from '../../../native/off';
import type { VLPlayerKitExternalPlaybackHandoff } from '../../../native/playerKit';
import type {
  PreparedPictureInPictureModule,
  PreparedPlayback,
  PreparedPlaybackEvent,
} from '../../../native/preparedPlayback';
import { finiteNonNegative } from '../finiteNonNegative';
import type { PictureInPictureStrategy } from '../resolveIOSPictureInPictureStrategy';
import type { PictureInPictureHandoffSnapshot } from './createPictureInPictureHandoffSnapshot';
import { lacksFirstSubtitles, lacksSubtitles } from './missingSubtitles';
import { NativeSessionStops } from './NativeSessionStops';
import { PreparationProgress } from './PreparationProgress';
import { preparationOptions } from './preparationOptions';
import {
  classifyPreparedPictureInPictureIdentityChange,
  type PictureInPictureIdentity,
  resolvePictureInPictureRestorePosition,
} from './preparedPictureInPictureRules';
import { reasonOf } from './reasonOf';
import {
  initialPreparedPictureInPictureState,
  type PreparedPictureInPictureEvent,
  type PreparedPictureInPictureState,
  transitionPreparedPictureInPictureState,
} from './transitionPreparedPictureInPictureState';

type Snapshot = PictureInPictureHandoffSnapshot;
type Handoff = VLPlayerKitExternalPlaybackHandoff;

/** What the player shows now, and what the controller may ask of it. */
export interface PictureInPicturePlayer extends PictureInPictureIdentity {
  userAgent: string | null;
  getSnapshot(): Promise<Snapshot>;
  /** Rejects unless the player in the app has let go of the stream. */
  onPauseInline(snapshot: Snapshot): Promise<Handoff>;
  /** Goes on in the app, for a live stream without a position; nothing when it shows another stream by now. */
  onRestoreInline(
    snapshot: Snapshot,
    positionMs: number | null,
    paused: boolean,
    handoff: Handoff,
  ): Promise<unknown>;
  /** The stream has changed meanwhile: the app plays what it shows now. */
  onAbandonInline(handoff: Handoff): Promise<unknown>;
  /** Brings the player's screen back; false when it cannot. */
  onRestoreUserInterface(snapshot: Snapshot): Promise<boolean>;
  notify(key: TranslationKey, progress?: number): void;
}

/**
 * One object lasts from the first preparation to the end. Moving to another stream changes its
 * fields in place, so comparing it with the current session still works after a wait.
 */
interface PictureInPictureSession {
  requestId: number;
  requestToken: string;
  sessionId: string;
  snapshot: Snapshot;
  handoff: Handoff;
  actualStartPositionMs: unknown;
  /** It is being ended: what the device reports of it no longer counts. */
  isRestoring: boolean;
  /**
   * Holds the ids that have been taken up, so a repeated report does not bring the screen back
   * twice.
   */
  answeredRestoreRequests: Set<string>;
}

export interface PreparedPictureInPicture {
  state: PreparedPictureInPictureState;
  /** A request or a session has taken the player. */
  hasOwner: boolean;
  /** Percent. */
  progress: number;
  playback: PreparedPlayback | null;
}

/**
 * Reasons without an entry here, such as replacement_failed, get the general notice.
 */
const FAILURE_NOTICES: Record<string, TranslationKey> = {
  thermal_limit: 'player.pipThermalLimit',
  insufficient_storage: 'player.pipStorageUnavailable',
  transcoding_too_slow: 'player.pipTranscodeTooSlow',
};

/**
 * Leaves the source out: a stream whose URL was renewed is still the same stream, and the app may
 * take it back. Preparing and replacing use the stricter comparison below, since the device plays
 * one particular source.
 */
const isSameStream = (a: PictureInPictureIdentity, b: PictureInPictureIdentity) =>
  a.logicalStreamId === b.logicalStreamId && a.logicalSessionRevision === b.logicalSessionRevision;

const isSameSource = (a: PictureInPictureIdentity, b: PictureInPictureIdentity) =>
  isSameStream(a, b) && a.sourceUrlRevision === b.sourceUrlRevision;

/** Plays a stream of the player kit in the system's small window: the device prepares it, and the kit pauses. */
export class PreparedPictureInPictureController {
  readonly published = createPublishedValue<PreparedPictureInPicture>({
    state: initialPreparedPictureInPictureState,
    hasOwner: false,
    progress: 0,
    playback: null,
  });

  readonly #module: PreparedPictureInPictureModule;
  readonly #stops: NativeSessionStops;
  /** Asked for since the last request: whatever comes next waits for it. */
  #everythingStopped: Promise<unknown> | null = null;
  /**
   * Set by the first update(); the other methods read it unchecked.
   */
  #player!: PictureInPicturePlayer;
  #session: PictureInPictureSession | null = null;
  /** The kit still holds it for a stream that the player has left. */
  #parked: Handoff | null = null;
  #isMounted = false;
  readonly #preparation = new PreparationProgress((progress, isNews) => {
    this.#publish({ progress });
    if (isNews) this.#player.notify('player.pipPreparing', progress);
  });
  // Whoever waits compares it before it goes on.
  #request = 0;

  constructor(module: PreparedPictureInPictureModule) {
    this.#module = module;
    // Waits for a running stop of everything before it stops a single session. If that earlier
    // stop fails, this one fails too, and the caller may try again.
    this.#stops = new NativeSessionStops(async (sessionId) => {
      await this.#everythingStopped;
      await module.stop(sessionId);
    });
  }

  /** Call it with every change of the player, and first of all. */
  update(player: PictureInPicturePlayer): void {
    const before = this.#player;
    this.#player = player;
    // The first call has no earlier player to compare with and just stores this one.
    if (before) this.#followPlayer(before);
  }

  mount(): Off {
    this.#isMounted = true;
    const off = this.#module.addListener((event) => this.#onEvent(event));
    // The order matters: first no more reports, then no more notices or returns to the app, then a
    // higher request number so that whatever still waits finds itself outdated. The session is
    // forgotten before its stop is asked for, and without a session the device is told to stop
    // everything. A failure of that stop has nobody left to hear it.
    return () => {
      off();
      this.#isMounted = false;
      this.#request += 1;
      this.#preparation.end();
      this.#parked = null;
      const session = this.#session;
      this.#session = null;
      this.#stop(session).catch(() => {});
    };
  }

  /** True once the small window has been asked for. */
  async start(strategy: PictureInPictureStrategy): Promise<boolean> {
    const asked = this.#player;
    const { hasOwner, state } = this.published.get();
    if (strategy === 'unavailable' || !asked.logicalStreamId || !asked.sourceUrlRevision) {
      this.#notifyFailure();
      return false;
    }
    // A failed state alone permits another try, but an owner does not. After a stop that failed
    // both are set, and the start is refused.
    if (hasOwner || (state.status !== 'idle' && state.status !== 'failed')) return false;

    // Claimed before the first wait, so a second call made meanwhile is turned away by the check
    // above.
    this.#publish({ hasOwner: true });
    const isClean = await Promise.resolve(this.#everythingStopped).then(
      () => true,
      () => false,
    );
    // Forgotten here so that the coming request can ask for a stop of its own. Otherwise
    // #stop(null) would hand back the old, settled promise and leave the new preparation running.
    this.#everythingStopped = null;
    // The player may have moved on or been unmounted during the wait. Nothing has been paused yet,
    // so giving up the claim is enough.
    if (!isClean || !this.#isMounted || !isSameSource(asked, this.#player)) {
      this.#publish({ hasOwner: false });
      return false;
    }
    return this.#prepare(strategy);
  }

  async seek(positionMs: number): Promise<boolean> {
    const session = this.#session;
    // False means that the seek does not concern the small window: there is no session, or it
    // plays a channel. A seek that the device rejects shows a notice and still returns true.
    if (!session || session.snapshot.isLive) return false;
    try {
      // A position that is negative or not finite becomes 0.
      this.#take(session, await this.#module.seek(session.sessionId, finiteNonNegative(positionMs) ?? 0));
    } catch {
      this.#notifyFailure();
    }
    return true;
  }

  async setPaused(isPaused: boolean): Promise<boolean> {
    const session = this.#session;
    if (!session) return false;
    try {
      // The answer is published through #take, which drops it if the session has ended in the
      // meantime.
      this.#take(session, await this.#module[isPaused ? 'pause' : 'play'](session.sessionId));
      return true;
    } catch {
      this.#notifyFailure();
      return false;
    }
  }

  /** Moves the small window to the stream that the player shows now; true once it plays there. */
  async replace(taken: Snapshot, strategy: PictureInPictureStrategy): Promise<boolean> {
    const session = this.#session;
    // The snapshot was taken before a wait, so it must still match the source that the player
    // shows.
    if (!session || session.isRestoring || !isSameSource(taken, this.#player)) return false;
    const requestId = this.#nextRequest();
    const requestToken = this.#newToken(requestId);
    // Fails after a newer request, after the session has gone and while it is being ended. It is
    // asked again after each wait.
    const isCurrent = () => requestId === this.#request && session === this.#session && !session.isRestoring;
    // The app's player says little about pausing while the small window plays, so the last state
    // reported there is carried over: paused on the film means paused on the next stream.
    const snapshot = { ...taken, paused: this.published.get().playback?.paused ?? session.snapshot.paused };
    // Read before the session is overwritten below: the state needs the old number to connect the
    // new request with the running one.
    const { sessionId, requestId: previousRequestId } = session;
    this.#dispatch({ type: 'replace', requestId, previousRequestId, sessionId });
    // From here on, reports that carry the old token are dropped in #onEvent, so a late "stopped"
    // of the previous source cannot end the session. The new snapshot also decides what the app
    // resumes if the move fails.
    Object.assign(session, { requestId, requestToken, snapshot });
    try {
      const handoff = await this.#player.onPauseInline(snapshot);
      if (!isCurrent()) return false;
      // Kept before the device is asked, so that a failure from here on returns the newest
      // handoff.
      session.handoff = handoff;
      const options = preparationOptions(snapshot, strategy, this.#player.userAgent, requestToken);
      const playback = await this.#module.replaceSource(sessionId, options);
      if (!isCurrent()) return false;
      session.actualStartPositionMs = playback.actualStartPositionMs;
      if (lacksSubtitles(snapshot, playback)) this.#player.notify('player.pipSubtitlesUnavailable');
      this.#publish({ playback });
      return true;
    } catch {
      const { positionMs: resumePositionMs } = snapshot;
      // With the position of the new snapshot, the app goes on with the stream the player shows
      // now: a failed move from film to other resumes other at its 5000. An outdated request
      // leaves the session to its successor.
      if (isCurrent()) await this.#finish(session, { resumePositionMs, reason: 'replacement_failed' });
      return false;
    }
  }

  /**
   * Runs through capture, preparing, ready and starting. Until the session exists, a failure is
   * cleaned up by #fail with whatever had been collected; afterwards by #finish.
   */
  async #prepare(strategy: PictureInPictureStrategy): Promise<boolean> {
    const requestId = this.#nextRequest();
    const requestToken = this.#newToken(requestId);
    this.#preparation.start(requestToken);
    this.#publish({ progress: 0 });
    this.#dispatch({ type: 'capture', requestId });
    this.#player.notify('player.pipPreparing');

    let snapshot: Snapshot | undefined;
    /** Held by the request until there is a session. */
    let handoff: Handoff | undefined;
    let session: PictureInPictureSession | undefined;
    // False while there is no snapshot, as there is nothing yet to compare with the player.
    const isCurrent = () => requestId === this.#request && !!snapshot && isSameSource(snapshot, this.#player);
    // Throwing sends a cancelled request through the same catch as a failed one, so a handoff
    // already received finds its way back.
    const assertCurrent = () => {
      if (!isCurrent()) throw new Error('cancelled');
    };
    try {
      snapshot = await this.#player.getSnapshot();
      assertCurrent();
      this.#dispatch({ type: 'preparing', requestId });
      // The app must have let go of the stream before the device opens it.
      handoff = await this.#player.onPauseInline(snapshot);
      assertCurrent();
      const { playerSessionGeneration: generation } = snapshot;
      // The handoff has to come from the same player session as the snapshot, or the position
      // would belong to something else. Without a generation in the snapshot there is nothing to
      // check.
      if (generation !== undefined && generation !== handoff.generation) throw new Error('other generation');
      const options = preparationOptions(snapshot, strategy, this.#player.userAgent, requestToken);
      const stream = await this.#module.prepare(options);
      const { sessionId, actualStartPositionMs } = stream;
      // A stop of everything may have been over before this stream existed, so it is ended by its
      // own id. The check after it then throws.
      if (!isCurrent()) await this.#stops.stop(sessionId);
      assertCurrent();

      session = {
        requestId,
        requestToken,
        sessionId,
        snapshot,
        handoff,
        actualStartPositionMs: finiteNonNegative(actualStartPositionMs) ?? 0,
        isRestoring: false,
        answeredRestoreRequests: new Set(),
      };
      // Set before the start is asked for, because #onEvent drops reports that have no session,
      // and "active" may come before the call returns.
      this.#session = session;
      this.#preparation.end();
      this.#publish({ progress: 100 });
      this.#dispatch({ type: 'ready', requestId, sessionId });
      if (lacksFirstSubtitles(snapshot, stream)) this.#player.notify('player.pipSubtitlesUnavailable');
      this.#dispatch({ type: 'starting', requestId });
      this.#take(session, await this.#module.start(sessionId, handoff));
      return true;
    } catch (error) {
      this.#preparation.end(requestToken);
      const reason = reasonOf(error);
      // A session carries its handoff along; without one, snapshot and handoff are passed on as
      // far as they exist.
      if (session) await this.#finish(session, { reason });
      else await this.#fail(requestId, reason, snapshot, handoff);
      return false;
    }
  }

  /** Ends a request that came to nothing. */
  async #fail(requestId: number, reason: string, snapshot?: Snapshot, handoff?: Handoff): Promise<void> {
    try {
      // If the player's change has already asked for this stop, the same promise comes back and
      // the device is not told twice.
      await this.#stop(null);
    } catch {
      // Something may still play there: nothing new starts before it has ended.
      this.#dispatch({ type: 'failed', requestId, reason: 'native_stop_failed' });
      this.#notifyFailure();
      return;
    }
    // Without a handoff the app has not given up its stream, so there is nothing to return.
    if (snapshot && handoff) await this.#giveBack(snapshot, handoff);
    // Released after the handoff has been dealt with, so no new start can take the player in
    // between.
    this.#publish({ hasOwner: false });
    // A newer request, or the unmounting, has moved on. Its state stays untouched, and no notice
    // appears for something the user has already left.
    if (requestId !== this.#request) return;
    this.#dispatch({ type: 'failed', requestId, reason });
    // Failed and restored follow each other at once, so the state ends up idle and a new start is
    // possible.
    this.#dispatch({ type: 'restored', requestId });
    this.#notifyFailure(reason);
  }

  async #giveBack(snapshot: Snapshot, handoff: Handoff): Promise<void> {
    if (!this.#isMounted) return;
    if (isSameStream(snapshot, this.#player)) {
      // A live stream has no position to return to and gets null.
      await this.#restoreInline(
        snapshot,
        snapshot.isLive ? null : snapshot.positionMs,
        snapshot.paused,
        handoff,
      );
    } else {
      this.#parked = handoff;
      await this.#unpark();
    }
  }

  /** The kit can let go of an old stream only once it has a new one. */
  async #unpark(): Promise<void> {
    const { playerSessionGeneration: generation, logicalStreamId } = this.#player;
    const handoff = this.#parked;
    // With handoff 1 parked, an unknown generation or 1 keeps waiting, while 2 means that the kit
    // has a new player session.
    if (!handoff || generation === undefined || generation === handoff.generation) return;
    // Cleared before the wait, so another change of the player cannot abandon the same handoff
    // again.
    this.#parked = null;
    if (logicalStreamId) await this.#abandon(handoff);
  }

  async #abandon(handoff: Handoff): Promise<void> {
    try {
      await this.#player.onAbandonInline(handoff);
    } catch {
      this.#notifyFailure();
    }
  }

  async #restoreInline(
    snapshot: Snapshot,
    positionMs: number | null,
    paused: boolean,
    handoff: Handoff,
  ): Promise<boolean> {
    try {
      // Turns a rejection into false: the cleanup of the callers has to run to its end even when
      // the app does not resume.
      await this.#player.onRestoreInline(snapshot, positionMs, paused, handoff);
      return true;
    } catch (error) {
      logger.warn('[PreparedPictureInPicture] Playback did not return to the app', error);
      return false;
    }
  }

  #onEvent(event: PreparedPlaybackEvent): void {
    const { status, requestToken } = event;
    // Progress comes before there is a session, so it must not reach the checks below.
    if (status === 'preparing') {
      this.#preparation.report(event);
      return;
    }
    const session = this.#session;
    if (!session || session.isRestoring || event.sessionId !== session.sessionId) return;
    // A report without a token is accepted on its session id alone; one with a token must belong
    // to the latest request.
    if (requestToken && requestToken !== session.requestToken) return;
    if (status === 'restore-ui-requested') {
      void this.#answerRestoreRequest(session, event);
      return;
    }
    this.#publish({ playback: event });
    const { requestId } = session;
    if (status === 'active' || status === 'stopping') this.#dispatch({ type: status, requestId });
    if (status === 'active') this.#player.notify('player.pipReady');
    // Takes the reason out, so a plain stop counts as a stop and shows no failure notice.
    if (status === 'stopped') void this.#finish(session, { ...event, reason: undefined });
    // Fills in a reason when the device gives none, because #finish tells failure from stop by it.
    if (status === 'failed')
      void this.#finish(session, { ...event, reason: event.reason ?? 'picture_in_picture_failed' });
  }

  /** People have come back from the small window: the device waits until the player's screen is there. */
  async #answerRestoreRequest(session: PictureInPictureSession, event: PreparedPlaybackEvent): Promise<void> {
    const { requestToken, restoreRequestId } = event;
    const { snapshot, answeredRestoreRequests: answered } = session;
    if (!requestToken || !restoreRequestId || answered.has(restoreRequestId)) return;
    // Noted before the first wait, so a repeated report arriving meanwhile finds it.
    answered.add(restoreRequestId);
    // Asked before the screen is brought back and again afterwards, since the player or the source
    // can change in between. A generation that is unknown on either side counts as a match.
    const isCurrent = () => {
      const generations = [snapshot.playerSessionGeneration, this.#player.playerSessionGeneration];
      const isSamePlayer = generations.includes(undefined) || generations[0] === generations[1];
      const isOwned =
        session === this.#session && !session.isRestoring && session.requestToken === requestToken;
      return isOwned && isSamePlayer && isSameSource(snapshot, this.#player);
    };
    const isRestored =
      isCurrent() && (await this.#player.onRestoreUserInterface(snapshot).catch(() => false));
    // An answer goes out even when it is false, because the device is waiting for one. Where the
    // module lacks this method the whole chain is skipped.
    await this.#module
      .completeRestoreUserInterface?.(
        session.sessionId,
        requestToken,
        restoreRequestId,
        isRestored && isCurrent(),
      )
      .catch(() => {});
  }

  /** Gives playback back to the app. */
  async #finish(session: PictureInPictureSession, end: Partial<PreparedPlaybackEvent>): Promise<void> {
    if (session.isRestoring || session !== this.#session) return;
    // Set before any wait: of two reports of the end, the second finds it and returns.
    session.isRestoring = true;
    const { requestId, snapshot, handoff } = session;
    const { reason } = end;
    // The device's own resume position comes first, then its absolute one. Without a usable value
    // the position is worked out from the start of the prepared stream, the relative position and
    // the snapshot. A reported 950 therefore wins over a snapshot at 5000.
    const positionMs = snapshot.isLive
      ? null
      : (finiteNonNegative(end.resumePositionMs ?? end.absolutePositionMs) ??
        resolvePictureInPictureRestorePosition(
          false,
          session.actualStartPositionMs,
          end.relativePositionMs,
          snapshot.positionMs,
        ));
    const resumePositionMs = positionMs ?? undefined;
    this.#dispatch(
      reason
        ? { type: 'failed', requestId, resumePositionMs, reason }
        : { type: 'stopped', requestId, resumePositionMs },
    );
    try {
      // The app resumes after the device has stopped, so the two do not play at the same time.
      await this.#stop(session);
    } catch {
      // It goes on playing there; the next report of its end tries again.
      session.isRestoring = false;
      this.#notifyFailure();
      return;
    }

    let isRestored = true;
    if (this.#isMounted && isSameStream(snapshot, this.#player)) {
      // The final report knows best whether playback was paused, then the last published one, then
      // the snapshot.
      const paused = end.paused ?? this.published.get().playback?.paused ?? snapshot.paused;
      isRestored = await this.#restoreInline(snapshot, positionMs, paused, handoff);
    }
    // Compared anew, because the player can change streams while the app is resuming. The kit then
    // has to let go of the old handoff.
    if (this.#isMounted && !isSameStream(snapshot, this.#player) && this.#player.logicalStreamId)
      await this.#abandon(handoff);
    // Unmounting may have cleared the session during the waits.
    if (session === this.#session) this.#session = null;
    // The owner goes at the very end, so a start is refused as long as playback is on its way
    // back.
    this.#publish({ hasOwner: false, playback: null, progress: 0 });
    this.#dispatch({ type: 'restored', requestId });
    // A plain stop has no reason and stays silent. When the app did not resume, the log has the
    // warning instead.
    if (reason && isRestored) this.#notifyFailure(reason);
  }

  #followPlayer(before: PictureInPicturePlayer): void {
    const session = this.#session;
    const change = classifyPreparedPictureInPictureIdentityChange(before, this.#player);
    // A session that is ending needs no help here: #finish compares the streams itself after its
    // waits.
    if (change === 'none' || session?.isRestoring) return;
    void this.#unpark();
    const isPlayable = !!this.#player.logicalStreamId && !!this.#player.sourceUrlRevision;
    // Without a session, or with nothing to play, whatever runs is ended. A session with a
    // playable stream moves along, unless just the player's generation changed.
    if (!session || !isPlayable) {
      if (session || this.#preparation.isRunning) void this.#invalidate(session);
    } else if (change !== 'player-session-generation') {
      void this.#followStream(session);
    }
  }

  /** There is nothing to play any more, or not yet a session that could move to another stream. */
  async #invalidate(session: PictureInPictureSession | null): Promise<void> {
    // The new number makes a preparation that is still running see itself as outdated after its
    // next wait.
    this.#dispatch({ type: 'invalidate', requestId: this.#nextRequest() });
    this.#preparation.end();
    // Keeps reports of the device from starting #finish at the same time; undone below if the stop
    // fails, so that they count again.
    if (session) session.isRestoring = true;
    try {
      await this.#stop(session);
    } catch {
      if (session) session.isRestoring = false;
      this.#notifyFailure();
      return;
    }
    if (session && session === this.#session) this.#session = null;
    // A request that still runs gives the player free by itself.
    this.#publish({ playback: null, progress: 0, ...(session && { hasOwner: false }) });
  }

  /** The player has moved on to another stream: so does the small window. */
  async #followStream(session: PictureInPictureSession): Promise<void> {
    const requestId = this.#nextRequest();
    try {
      const snapshot = await this.#player.getSnapshot();
      // When streams change quickly, each change raises the number, and just the last snapshot
      // gets through to the small window.
      if (requestId === this.#request) await this.replace(snapshot, 'prepared-hls');
    } catch {
      // The session still holds the previous stream here, so #finish abandons the handoff if the
      // player has moved on to another.
      if (requestId === this.#request) await this.#finish(session, { reason: 'snapshot_failed' });
    }
  }

  /** Ends the session, or whatever the device still has. */
  #stop(session: PictureInPictureSession | null): Promise<unknown> {
    if (session) return this.#stops.stop(session.sessionId);
    // Callers share one stop of everything. A failed one is forgotten before the error goes on, so
    // the next call asks the device again.
    this.#everythingStopped ??= this.#module.stop(null).catch((error) => {
      this.#everythingStopped = null;
      throw error;
    });
    return this.#everythingStopped;
  }

  #take(session: PictureInPictureSession, playback: PreparedPlayback): void {
    // Keeps a late answer to seek, pause or start from bringing back the playback of a session
    // that has ended.
    if (session === this.#session) this.#publish({ playback });
  }

  #nextRequest(): number {
    this.#request += 1;
    return this.#request;
  }

  #newToken(requestId: number): string {
    // The request number begins anew with each controller, so the time is added to tell their
    // tokens apart.
    return `${this.#player.logicalStreamId}:${requestId}:${clock.now()}`;
  }

  #notifyFailure(reason = ''): void {
    if (this.#isMounted) this.#player.notify(FAILURE_NOTICES[reason] ?? 'player.pictureInPictureUnavailable');
  }

  #dispatch(event: PreparedPictureInPictureEvent): void {
    // Reads, computes and publishes without a wait in between, so no other event can slip in and
    // be lost.
    const { state } = this.published.get();
    this.#publish({ state: transitionPreparedPictureInPictureState(state, event) });
  }

  #publish(change: Partial<PreparedPictureInPicture>): void {
    this.published.set({ ...this.published.get(), ...change });
  }
}

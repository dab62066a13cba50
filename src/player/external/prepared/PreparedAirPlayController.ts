/*
 * Moves a stream from the app to an AirPlay device and back, with the device preparing it first. A
 * start takes a snapshot, pauses the app, prepares the stream and then holds a session; the end of
 * the session, a failure or a cancel gives playback back with the stored snapshot and handoff.
 * State, progress and playback are published as one value for the screen. Since nearly every step
 * waits, counters and the identity of the session tell a step after its await whether it still
 * counts. Call update before mount and before any command.
 */
import type { TranslationKey } from '../../../core/i18n/resources';
import { logger } from '../../../core/logging/logger';
import { createPublishedValue } from '../../../core/publishedValue';
import { clock } from '../../../native/clock';
import type { Off } from '../../../native/off';
import type { VLPlayerKitExternalPlaybackHandoff } from '../../../native/playerKit';
import type {
  PreparedAirPlayModule,
  PreparedPlayback,
  PreparedPlaybackEvent,
} from '../../../native/preparedPlayback';
import { finiteNonNegative } from '../finiteNonNegative';
import type { HandoffSnapshot } from './HandoffSnapshot';
import { NativeSessionStops } from './NativeSessionStops';
import { PreparationProgress } from './PreparationProgress';
import { makePreparationOptions } from './preparationOptions';
import { reasonOf } from './reasonOf';
import {
  initialPreparedAirPlayState,
  type PreparedAirPlayEvent,
  type PreparedAirPlayState,
  transitionPreparedAirPlayState,
} from './transitionPreparedAirPlayState';

type Handoff = VLPlayerKitExternalPlaybackHandoff;

/** What the app has given up, and needs to go on. */
interface GivenPlayback {
  snapshot: HandoffSnapshot;
  handoff: Handoff;
}

/** What the player shows now, and what the controller may ask of it. */
export interface AirPlayPlayer {
  streamId: string | undefined;
  sourceUrl: string | undefined;
  /**
   * Part of the stream's identity: a new revision counts as another stream even with the same
   * address.
   */
  logicalSessionRevision: number;
  userAgent: string | null;
  getSnapshot(): Promise<HandoffSnapshot>;
  /** Rejects unless the player in the app has let go of the stream. */
  onPauseForHandoff(snapshot: HandoffSnapshot): Promise<Handoff>;
  /** Goes on in the app; nothing when it shows another stream by now. */
  onRestore(snapshot: HandoffSnapshot, positionMs: number, handoff: Handoff): Promise<unknown>;
  /** The stream has changed meanwhile: the app plays what it shows now. */
  onAbandonInline(handoff: Handoff): Promise<unknown>;
  notify(key: TranslationKey, progress?: number): void;
}

interface AirPlaySession extends GivenPlayback {
  /**
   * The number of the attempt that made the session. State events of the session keep using it,
   * while #request moves on with every change of stream.
   */
  requestId: number;
  sessionId: string;
  /** It is being ended, or moved to another stream: what the device reports of it no longer counts. */
  isRestoring: boolean;
  /**
   * Set by #end alone. A move to another stream sets only isRestoring, so a further change of
   * stream can still take over a move, but not an ending.
   */
  isEnding: boolean;
}

export interface PreparedAirPlay {
  state: PreparedAirPlayState;
  /** An attempt or a session has taken the player. */
  hasOwner: boolean;
  /** Percent. */
  progress: number;
  playback: PreparedPlayback | null;
}

/**
 * Looked up by the reason of the error; a reason that is not listed gets the general failure
 * notice.
 */
const PREPARATION_NOTICES: Record<string, TranslationKey> = {
  no_lan_address: 'player.airplayNoLocalNetwork',
  unsupported_hdr: 'player.airplayHdrUnsupported',
  hardware_video_decode_unavailable: 'player.airplayHardwareDecodeUnavailable',
};

const END_NOTICES: Record<string, TranslationKey> = {
  thermal_limit: 'player.airplayThermalLimit',
  external_video_not_active: 'player.airplayExternalVideoFailed',
};

/** Plays on an AirPlay device what the player kit cannot send there: the device prepares the stream first. */
export class PreparedAirPlayController {
  readonly published = createPublishedValue<PreparedAirPlay>({
    state: initialPreparedAirPlayState,
    hasOwner: false,
    progress: 0,
    playback: null,
  });

  readonly #module: PreparedAirPlayModule;
  readonly #stops: NativeSessionStops;
  #player!: AirPlayPlayer;
  /**
   * Owns the given playback once the device has prepared it; before that #pending does.
   */
  #session: AirPlaySession | null = null;
  /** Given to the device, which has not prepared the stream yet. */
  #pending: GivenPlayback | null = null;
  /**
   * Each accepted report is published, but the person is told only when a new tenth is reached.
   */
  readonly #preparation = new PreparationProgress((progress, isNews) => {
    this.#publish({ progress });
    if (isNews) this.#player.notify('player.airplayPreparing', progress);
  });
  // Whoever waits compares these before it goes on.
  #request = 0;
  /**
   * Counts seeks, and rises with a change of stream too, so that an older reply cannot overwrite
   * newer playback.
   */
  #seek = 0;

  constructor(module: PreparedAirPlayModule) {
    this.#module = module;
    // Ends of a known session go through here, so two callers share one stop on the device.
    this.#stops = new NativeSessionStops((sessionId) => module.stop(sessionId));
  }

  /** Call it with every change of the player, and first of all. */
  update(player: AirPlayPlayer): void {
    const before = this.#player;
    this.#player = player;
    // The first update has nothing to compare with; mount does the first follow instead.
    if (before && !isSameStream(before, player)) void this.#followStream();
  }

  mount(): Off {
    const off = this.#module.addListener((event) => this.#onEvent(event));
    // With no session yet, this clears what the device may still have from before.
    void this.#followStream();
    return () => {
      off();
      // Makes waiting steps stale, so none of them sets up a session after the unmount.
      this.#request += 1;
      const session = this.#session;
      this.#session = null;
      void this.#stop(session);
    };
  }

  /** Starts, or cancels what is being prepared. */
  async toggle(): Promise<void> {
    // A cancel that finds nothing being prepared returns false, and #start itself refuses while
    // the player is taken.
    if (!this.#cancel()) await this.#start();
  }

  async seek(positionMs: number): Promise<boolean> {
    const session = this.#session;
    if (!session) return false;
    this.#seek += 1;
    const seek = this.#seek;
    const target = finiteNonNegative(positionMs);
    const { playback } = this.published.get();
    if (playback) {
      const absolutePositionMs = target ?? playback.absolutePositionMs ?? 0;
      // Shown before the device answers, so the position on screen moves at once.
      this.#publish({ playback: { ...playback, status: 'seeking', absolutePositionMs } });
    }
    // If seek 2 starts before the reply to seek 1 arrives, the counter is 2 and reply 1 is
    // dropped.
    const isCurrent = () => seek === this.#seek && session === this.#session;
    const take = (reply: PreparedPlayback) => {
      if (isCurrent()) this.#publish({ playback: reply });
    };
    try {
      take(await this.#module.seek(session.sessionId, target ?? 0));
    } catch {
      // A newer seek or another session has taken over, so this failure is neither told nor
      // repaired.
      if (!isCurrent()) return true;
      this.#player.notify('player.airplaySeekFailed');
      // The position published above did not come true, so the device is asked where it really is.
      // If that fails too, the published value stays.
      await this.#module.getState(session.sessionId).then(take, () => {});
    }
    // True says that a session took the command, even when the device refused the seek.
    return true;
  }

  async setPaused(isPaused: boolean): Promise<boolean> {
    const session = this.#session;
    if (!session) return false;
    try {
      const playback = await this.#module[isPaused ? 'pause' : 'play'](session.sessionId);
      if (session === this.#session) {
        // The app goes on from this snapshot later, so a pause made on the television is still a
        // pause at home.
        session.snapshot = { ...session.snapshot, paused: isPaused };
        this.#publish({ playback });
      }
      return true;
    } catch {
      this.#player.notify('player.airplayTransportFailed');
      return false;
    }
  }

  async #start(): Promise<void> {
    const player = this.#player;
    const { hasOwner, state } = this.published.get();
    if (!player.streamId || !player.sourceUrl) player.notify('player.airplayUnavailable');
    // hasOwner stops a second start during an attempt or a session, and the status stops one while
    // the state has not returned to idle.
    if (!player.streamId || !player.sourceUrl || hasOwner || state.status !== 'idle') return;

    this.#request += 1;
    const requestId = this.#request;
    // The request number and the time keep tokens apart for the same stream, so a late progress
    // report of an earlier attempt does not match.
    const token = `${player.streamId}:${requestId}:${clock.now()}`;
    this.#preparation.start(token);
    // Claimed before the first await, so a second press cannot start another attempt in between.
    this.#publish({ hasOwner: true, progress: 0 });
    this.#dispatch({ type: 'capture', requestId });
    player.notify('player.airplayPreparing');

    const isCurrent = () => requestId === this.#request;
    let given: GivenPlayback | null = null;
    try {
      const snapshot = await player.getSnapshot();
      // Nothing has been given up yet, so a stale attempt can simply leave.
      if (!isCurrent()) return;
      if (snapshot.selectedTextTrack) player.notify('player.airplaySubtitlesUnavailable');
      this.#dispatch({ type: 'preparing', requestId, sourceUrl: snapshot.sourceUrl });
      const handoff = await this.#player.onPauseForHandoff(snapshot);
      // Set before the check, so the catch below can give playback back if a later step throws.
      given = { snapshot, handoff };
      if (!isCurrent()) {
        // A cancel during the pause found #pending empty and restored nothing, so this attempt has
        // to do it.
        await this.#player.onRestore(snapshot, snapshot.positionMs, handoff);
        return;
      }
      // From here on a cancel does the giving back, using this field.
      this.#pending = given;
      const options = makePreparationOptions(snapshot, player.userAgent, token);
      const { sessionId, url: hlsUrl, ...stream } = await this.#module.prepare(options);
      if (!isCurrent()) {
        // Whoever made the attempt stale has dealt with the app already; only the session prepared
        // in vain is left to stop.
        await this.#stops.stop(sessionId);
        return;
      }
      // What was given moves from #pending to the session, so a later cancel cannot restore it a
      // second time.
      this.#pending = null;
      this.#preparation.end();
      this.#session = { requestId, sessionId, snapshot, handoff, isRestoring: false, isEnding: false };
      // The device may begin elsewhere than it was asked to; without a usable value the position
      // of the snapshot stands.
      const actualStartPositionMs = finiteNonNegative(stream.actualStartPositionMs) ?? snapshot.positionMs;
      const playback = {
        ...stream,
        sessionId,
        status: 'ready',
        originalDurationMs: finiteNonNegative(stream.originalDurationMs) ?? snapshot.durationMs ?? 0,
        absolutePositionMs: actualStartPositionMs,
        relativePositionMs: 0,
      };
      this.#publish({ progress: 100, playback });
      this.#dispatch({ type: 'ready', requestId, sessionId, hlsUrl, actualStartPositionMs });
      player.notify(stream.audioDownmixed ? 'player.airplayReadyAudioDownmixed' : 'player.airplayReady');
    } catch (error) {
      // A stale attempt fails silently, because its successor owns the state and the notices.
      if (isCurrent()) await this.#fail(requestId, reasonOf(error), given);
    }
  }

  async #fail(requestId: number, reason: string, given: GivenPlayback | null): Promise<void> {
    this.#preparation.end();
    this.#publish({ progress: 0 });
    await this.#stop(null);
    // A cancel during the stop has already restored #pending; going on would restore twice or
    // clear what the next attempt has given.
    if (requestId !== this.#request) return;
    // Cleared before the restore is awaited, so a cancel during it finds nothing to restore again.
    this.#pending = null;
    if (given) await this.#restore(given, given.snapshot.positionMs);
    if (requestId !== this.#request) return;
    this.#dispatch({ type: 'failed', requestId, reason });
    // Follows 'failed' so that the state can leave the failure and a later start is possible.
    this.#dispatch({ type: 'restored', requestId });
    this.#publish({ hasOwner: false });
    this.#player.notify(PREPARATION_NOTICES[reason] ?? 'player.airplayPrepareFailed');
  }

  #cancel(): boolean {
    const { status } = this.published.get().state;
    if (status !== 'capturing-snapshot' && status !== 'preparing') return false;
    // Raised before anything else, so the steps of #start that still wait see themselves as stale.
    this.#request += 1;
    this.#preparation.end();
    this.#dispatch({ type: 'invalidate', requestId: this.#request });
    void this.#stop(null);
    // Null while the snapshot or the pause is still awaited; #start then gives playback back
    // itself if the pause comes through.
    const given = this.#pending;
    this.#pending = null;
    if (given) void this.#restore(given, given.snapshot.positionMs);
    this.#publish({ hasOwner: false, progress: 0 });
    this.#player.notify('player.airplayPreparationCancelled');
    return true;
  }

  #onEvent(event: PreparedPlaybackEvent): void {
    // Handled before the session check, since there is no session during preparation; the token
    // decides whether it counts.
    if (event.status === 'preparing') {
      this.#preparation.report(event);
      return;
    }
    const session = this.#session;
    // Reports of another session, or of one being ended or moved, would overwrite the state of
    // what comes next.
    if (!session || session.sessionId !== event.sessionId || session.isRestoring) return;
    const { requestId, snapshot } = session;
    // Keeps the pause state of the television, so the app later goes on the way it was left there.
    if (typeof event.paused === 'boolean') session.snapshot = { ...snapshot, paused: event.paused };
    switch (event.status) {
      case 'picker-cancelled':
        // Playback there did not begin, so the app returns to the position at which it gave the
        // stream up.
        void this.#end(session, snapshot.positionMs);
        return;
      case 'external-ended':
        void this.#end(session, event.resumePositionMs);
        return;
      case 'failed':
        void this.#end(session, event.resumePositionMs, event.reason ?? 'external_playback_failed');
        return;
      // These two change the state as well; they and the remaining statuses then go on to publish
      // playback below.
      case 'picker-visible':
      case 'external-active':
        this.#dispatch({ type: event.status, requestId });
    }
    const before = this.published.get().playback;
    // The report comes first, then the last published value. With 6000 published and a report
    // without a position, 6000 stays.
    const latest = (field: 'originalDurationMs' | 'absolutePositionMs' | 'relativePositionMs') =>
      finiteNonNegative(event[field]) ?? finiteNonNegative(before?.[field]);
    // The report is laid over the old playback, and the three times are set again after it, since
    // the spread may have brought unusable ones.
    this.#publish({
      playback: {
        ...before,
        ...event,
        originalDurationMs: latest('originalDurationMs') ?? snapshot.durationMs ?? 0,
        absolutePositionMs: latest('absolutePositionMs') ?? snapshot.positionMs,
        relativePositionMs: latest('relativePositionMs') ?? 0,
      },
    });
  }

  /** Gives playback back to the app. */
  async #end(session: AirPlaySession, resumePosition: unknown, reason?: string): Promise<void> {
    // Of several reports of the end only the first counts, and one of a session that was replaced
    // does nothing.
    if (session.isRestoring || session !== this.#session) return;
    session.isRestoring = true;
    session.isEnding = true;
    const { requestId, snapshot } = session;
    // Without a usable resume position the one of the snapshot is taken: undefined with a snapshot
    // at 5000 gives 5000.
    const resumePositionMs = finiteNonNegative(resumePosition) ?? snapshot.positionMs;
    this.#dispatch(
      reason
        ? { type: 'failed', requestId, reason, resumePositionMs }
        : { type: 'external-ended', requestId, resumePositionMs },
    );
    try {
      // The app waits for this before it goes on, so the stream does not play in both places. A
      // failed stop is forgotten by #stops, so another try reaches the device again.
      await this.#stops.stop(session.sessionId);
    } catch {
      // It goes on playing there; the next report of its end tries again.
      session.isRestoring = false;
      session.isEnding = false;
      this.#player.notify('player.airplayPrepareFailed');
      return;
    }
    // The owner has unmounted during the stop, so nothing is restored or published any more.
    if (session !== this.#session) return;
    const isRestored = await this.#restore(session, resumePositionMs);
    if (session === this.#session) this.#session = null;
    this.#publish({ playback: null, progress: 0, hasOwner: false });
    this.#dispatch({ type: 'restored', requestId });
    // When the app did not go on, the reason for the end is not told, only logged by #restore.
    if (reason && isRestored) this.#player.notify(END_NOTICES[reason] ?? 'player.airplayPrepareFailed');
  }

  /** True unless the app refused to go on. */
  async #restore({ snapshot, handoff }: GivenPlayback, positionMs: number): Promise<boolean> {
    try {
      // Two separate checks, not an else: the stream may change while onRestore waits, and then
      // the second one hands the kit to the new stream. With no stream on screen neither runs and
      // the answer is true.
      if (isSameStream(this.#player, snapshot)) await this.#player.onRestore(snapshot, positionMs, handoff);
      if (this.#player.streamId && !isSameStream(this.#player, snapshot))
        await this.#player.onAbandonInline(handoff);
      return true;
    } catch (error) {
      logger.warn('[PreparedAirPlay] Playback did not return to the app', error);
      return false;
    }
  }

  /** Another stream: a session moves to it, and a preparation begins again. */
  async #followStream(): Promise<void> {
    // Both counters rise first, so that a waiting attempt and a seek reply for the old stream no
    // longer count.
    this.#request += 1;
    this.#seek += 1;
    const requestId = this.#request;
    const session = this.#session;
    const isPlayable = !!this.#player.streamId && !!this.#player.sourceUrl;
    // #end is under way, and its #restore compares streams itself once the device has stopped.
    if (session?.isEnding) return;
    // A session without a playable stream is not moved; it falls through and is stopped below.
    if (session && isPlayable) return this.#replaceSource(session, requestId);

    // Read before end() clears it, as it decides whether preparation begins again.
    const wasPreparing = this.#preparation.isRunning;
    this.#preparation.end();
    // Dropped without a restore, because the stream it belongs to is not the one on screen.
    this.#pending = null;
    this.#session = null;
    this.#dispatch({ type: 'invalidate', requestId });
    this.#publish({ playback: null, progress: 0 });
    await this.#stop(session);
    // A newer change or start has taken over, and clearing hasOwner now would take the player from
    // it.
    if (requestId !== this.#request) return;
    // Has to come before #start, which refuses to run while the player has an owner.
    this.#publish({ hasOwner: false });
    if (wasPreparing && isPlayable) await this.#start();
  }

  async #replaceSource(session: AirPlaySession, requestId: number): Promise<void> {
    const isCurrent = () => requestId === this.#request && session === this.#session;
    // Until the device has moved, its reports still concern the old stream and are ignored.
    session.isRestoring = true;
    try {
      const snapshot = await this.#player.getSnapshot();
      // A newer change has begun its own move or cleared the session, so the flag is left as it
      // is.
      if (!isCurrent()) return;
      const handoff = await this.#player.onPauseForHandoff(snapshot);
      if (!isCurrent()) return;
      // Stored before the device is asked, so a refused replacement gives the new stream back to
      // the app, not the old one.
      Object.assign(session, { snapshot, handoff });
      const token = `${snapshot.streamId}:${requestId}`;
      const options = makePreparationOptions(snapshot, this.#player.userAgent, token);
      const playback = await this.#module.replace(session.sessionId, options);
      if (!isCurrent()) return;
      // The reply of the device decides about the pause; without one the snapshot does.
      session.snapshot = { ...snapshot, paused: playback.paused ?? snapshot.paused };
      session.isRestoring = false;
      this.#publish({ playback });
    } catch {
      if (!isCurrent()) return;
      // Must be cleared first, as #end returns at once for a session that is being restored.
      session.isRestoring = false;
      await this.#end(session, undefined, 'replacement_failed');
    }
  }

  /** The session, or whatever the device still has. A failure leaves nothing that could be done. */
  async #stop(session: AirPlaySession | null): Promise<void> {
    // A known session goes through #stops, which remembers it. The call with null goes straight to
    // the device, so it can be repeated at any time.
    const stop = session ? this.#stops.stop(session.sessionId) : this.#module.stop(null);
    await stop.catch(() => {});
  }

  #dispatch(event: PreparedAirPlayEvent): void {
    this.#publish({ state: transitionPreparedAirPlayState(this.published.get().state, event) });
  }

  /**
   * Merges one level deep: a new playback or state replaces the old object as a whole.
   */
  #publish(change: Partial<PreparedAirPlay>): void {
    this.published.set({ ...this.published.get(), ...change });
  }
}

type StreamIdentity = Pick<AirPlayPlayer, 'streamId' | 'sourceUrl' | 'logicalSessionRevision'>;

const isSameStream = (a: StreamIdentity, b: StreamIdentity) =>
  a.streamId === b.streamId &&
  a.sourceUrl === b.sourceUrl &&
  a.logicalSessionRevision === b.logicalSessionRevision;

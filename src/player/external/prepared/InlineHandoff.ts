/*
 * Moves playback between the player kit in the app and an external screen. A snapshot is taken,
 * the kit is paused for a handoff, and that handoff later comes back together with a position to
 * go on from. AirPlay and picture-in-picture follow the same path with different rules for the
 * position. The ways back share one guarded restore, which holds only while the stream, source,
 * revision and playback session are those it began with. The player object is replaced through
 * update, so code after an await reads the field again where it needs the latest values.
 */
import type { Dispatch, RefObject, SetStateAction } from 'react';
import type { VLPlayerKitExternalPlaybackHandoff } from '../../../native/playerKit';
import { playerPresentation } from '../../../state/playback/playerPresentation';
import type { PlaybackProgress } from '../../media/PlaybackProgress';
import {
  getVLPlayerKitState,
  pauseVLPlayerKitForExternalPlayback,
  resumeVLPlayerKitAfterExternalPlayback,
} from '../../surface/playerKitCalls';
import { finiteNonNegative } from '../finiteNonNegative';
import {
  createPictureInPictureHandoffSnapshot,
  type PictureInPictureHandoffSnapshot,
} from './createPictureInPictureHandoffSnapshot';
import { type ChosenTracks, describeChosenTracks, type HandoffSnapshot } from './HandoffSnapshot';
import { type ExternalPlaybackRestore, restoreExternalPlayback } from './restoreExternalPlayback';

type Handoff = VLPlayerKitExternalPlaybackHandoff;
/**
 * What a restore compares with the player. Abandon builds one by hand, since it has no full
 * snapshot.
 */
type StreamIdentity = Pick<HandoffSnapshot, 'streamId' | 'sourceUrl' | 'logicalSessionRevision'>;

/** The player in the app, as far as another screen takes over from it and gives back to it. */
export interface InlinePlayer {
  streamId: string;
  sourceUrl: string;
  isLive: boolean;
  isPaused: boolean;
  usesPlayerKit: boolean;
  pendingSeekTime: number | undefined;
  currentTimeRef: RefObject<number>;
  /** 0 while unknown, and of live streams. */
  playbackDuration: number;
  subtitleDelayMs: number;
  tracks: ChosenTracks;
  getPlaybackSessionGeneration(): number;
  setIsPaused(isPaused: boolean): void;
  setPendingSeekTime(positionMs: undefined): void;
  setSeekTime(positionMs: number): void;
  setPlaybackProgress: Dispatch<SetStateAction<PlaybackProgress>>;
  setPlaybackSurfaceActive(isActive: true): void;
  /** Shows people that the picture is on its way back. */
  withRestoreFeedback(restore: () => Promise<boolean>): Promise<boolean>;
  completeRestoreFeedback(): void;
}

/** Hands the stream of the player kit to another screen, and takes it back while it is still the one on screen. */
export class InlineHandoff {
  /**
   * Empty until the first update; a method called before that would fail on its first read.
   */
  #player!: InlinePlayer;

  /** Call it with every change of the player, and first of all. */
  update(player: InlinePlayer): void {
    this.#player = player;
  }

  readonly takeAirPlaySnapshot = async (): Promise<HandoffSnapshot> => {
    // Read before the await: if the revision changes while the kit answers, the snapshot keeps the
    // old one and a later restore refuses it.
    const logicalSessionRevision = playerPresentation.getRevision();
    const kit = await this.#readKit();
    // Read after the await, so the stream and its tracks are those of the player at the moment the
    // kit has answered.
    const { streamId, sourceUrl, isLive, isPaused, tracks, playbackDuration } = this.#player;
    const { positionMs } = kit ?? {};
    // The duration uses || so that 0, which means unknown, falls through: 0 from the kit and 0
    // from the player give undefined. Paused is true when either the app or the kit says so.
    return {
      ...describeChosenTracks(tracks),
      logicalSessionRevision,
      streamId,
      sourceUrl,
      // A negative one of the kit is the beginning here; picture-in-picture asks the session then.
      positionMs: Math.max(0, Number.isFinite(positionMs) ? positionMs! : this.#position()),
      durationMs: finiteNonNegative(kit?.durationMs) || finiteNonNegative(playbackDuration) || undefined,
      paused: isPaused || kit?.playbackState === 'paused',
      isLive,
    };
  };

  readonly takePictureInPictureSnapshot = async (): Promise<PictureInPictureHandoffSnapshot> => {
    const logicalSessionRevision = playerPresentation.getRevision();
    const vlState = await this.#readKit();
    const { streamId, sourceUrl, isLive, isPaused, tracks, subtitleDelayMs } = this.#player;
    // The raw kit state and the app's own position and duration both go along, so the choice
    // between them is made in the called function. Unlike the AirPlay snapshot, paused is the
    // app's flag alone here.
    return createPictureInPictureHandoffSnapshot({
      ...tracks,
      logicalSessionRevision,
      streamId,
      sourceUrl,
      fallbackPositionMs: this.#position(),
      fallbackDurationMs: this.#player.playbackDuration,
      paused: isPaused,
      isLive,
      subtitleDelayMs,
      vlState,
    });
  };

  readonly pause = async (): Promise<Handoff> => {
    this.#player.completeRestoreFeedback();
    const handoff = await pauseVLPlayerKitForExternalPlayback();
    // All three confirmations are needed before another screen may start. The last is compared
    // with true, so an undefined inputReleased is refused as well. The throw comes before
    // setIsPaused, so a refused handoff leaves the app's pause state as it was.
    if (!handoff.playbackSuppressed || !handoff.inlineAudioMuted || handoff.inputReleased !== true)
      throw new Error('vlplayerkit-external-handoff-unconfirmed');
    this.#player.setIsPaused(true);
    return handoff;
  };

  readonly restoreAfterAirPlay = async (
    snapshot: HandoffSnapshot,
    resumePositionMs: number,
    handoff: Handoff,
  ): Promise<void> => {
    // A live stream goes back with 0 whatever the caller passes. For others a negative position
    // becomes 0, so -300 gives 0 and 9000 stays 9000.
    const positionMs = snapshot.isLive ? 0 : Math.max(0, resumePositionMs);
    const { paused } = snapshot;
    // On false nothing more is touched, because the position and pause state on screen may belong
    // to another stream by now.
    if (!(await this.#restore(snapshot, { handoff, positionMs, paused }))) return;
    // #position prefers a pending seek, so one left over would hide the restored position from the
    // next snapshot.
    this.#player.setPendingSeekTime(undefined);
    this.#showPosition(positionMs);
    this.#goOn(paused);
  };

  readonly restoreAfterPictureInPicture = async (
    snapshot: PictureInPictureHandoffSnapshot,
    positionMs: number | null,
    paused: boolean,
    handoff: Handoff,
  ): Promise<void> => {
    // Only this way back passes the pause function along as transfer; the other two leave it out.
    const transfer = pauseVLPlayerKitForExternalPlayback;
    if (!(await this.#restore(snapshot, { handoff, positionMs, paused, transfer }))) return;
    this.#player.setPendingSeekTime(undefined);
    // Null goes to the restore unchanged and leaves the shown position and seek time as they are.
    if (positionMs !== null) {
      this.#showPosition(Math.max(0, positionMs));
      this.#player.setSeekTime(Math.max(0, positionMs));
    }
    this.#goOn(paused);
  };

  /** The app shows another stream than the one that was handed over: it needs the kit for that one now. */
  readonly abandon = async (previous: Handoff): Promise<void> => {
    // Taken before the pause is awaited, so that #restore can notice a change of source or
    // revision that happens during it.
    const { streamId, sourceUrl } = this.#player;
    const logicalSessionRevision = playerPresentation.getRevision();
    if (!streamId || playerPresentation.getSnapshot().mode === 'hidden') return;
    const handoff = await pauseVLPlayerKitForExternalPlayback();
    // The player has moved on during the pause, so this call ends without restoring anything.
    if (streamId !== this.#player.streamId) return;
    // The new handoff must carry another generation than the one given away: 3 after 3 throws, 4
    // after 3 goes on.
    if (handoff.generation === previous.generation)
      throw new Error('vlplayerkit-new-stream-generation-not-ready');
    // There is no snapshot for the new stream; the kit's own handoff says where it stands and
    // whether it is paused.
    const { positionMs, paused } = handoff;
    const identity = { streamId, sourceUrl, logicalSessionRevision };
    if (await this.#restore(identity, { handoff, positionMs, paused })) this.#goOn(paused);
  };

  async #readKit() {
    return this.#player.usesPlayerKit ? getVLPlayerKitState() : null;
  }

  #position(): number {
    // With ?? a pending seek to 0 still counts and is not replaced by the current time.
    return this.#player.pendingSeekTime ?? this.#player.currentTimeRef.current;
  }

  #restore(
    { streamId, sourceUrl, logicalSessionRevision }: StreamIdentity,
    playback: Pick<ExternalPlaybackRestore, 'handoff' | 'positionMs' | 'paused' | 'transfer'>,
  ): Promise<boolean> {
    // Captured once at the start, so a new playback session ends the claim even when the stream
    // and its address are the same.
    const playbackSession = this.#player.getPlaybackSessionGeneration();
    // Handed over as a function because the answer can change while the restore waits. It reads
    // the player anew at each call.
    const isCurrent = () => {
      const { mode, logicalSessionRevision: revision } = playerPresentation.getSnapshot();
      const player = this.#player;
      return (
        mode !== 'hidden' &&
        revision === logicalSessionRevision &&
        player.streamId === streamId &&
        player.sourceUrl === sourceUrl &&
        player.getPlaybackSessionGeneration() === playbackSession
      );
    };
    const resume = resumeVLPlayerKitAfterExternalPlayback;
    return this.#player.withRestoreFeedback(() =>
      restoreExternalPlayback({ ...playback, isCurrent, resume }),
    );
  }

  #showPosition(positionMs: number): void {
    // The ref and the progress state are set together; with the state alone, #position would still
    // give the old time to the next snapshot.
    this.#player.currentTimeRef.current = positionMs;
    this.#player.setPlaybackProgress((progress) => ({ ...progress, currentTime: positionMs }));
  }

  #goOn(isPaused: boolean): void {
    this.#player.setIsPaused(isPaused);
    this.#player.setPlaybackSurfaceActive(true);
  }
}

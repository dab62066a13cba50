import type { Computer } from '../media/Computer';
import { END_TOLERANCE_SECONDS } from '../media/endTolerance';
import { followWish, whenWishMatters } from '../media/followWish';
import { describeFailure, failureIn, type MediaFailure } from '../media/mediaFailures';
import { hasStumbled } from '../media/PictureCourse';
import { closeInTurn, handOn, openInTurn } from '../media/relayTurns';
import { watchPlayback } from '../media/watchPlayback';
import { mediaRelay, type RelayedMedia } from '../mediaRelay';
import type { MediaTrack, SystemPlayerEvents, VideoSource } from '../systemPlayer';
import { canDecode, videoTracksOf } from './canDecode';
import { DashPlayback } from './DashPlayback';
import { HlsPlayback } from './HlsPlayback';
import { hasConverter } from './hasConverter';
import { hasTwoFields } from './knownPicture';
import type { Playback, PlaybackEvents, PlaybackTracks, StartPlayback } from './Playback';
import { SwitchingPlayback } from './SwitchingPlayback';

/** The player that a source belongs to. What a source reports after another one took its place is dropped there. */
export interface SourceOwner {
  readonly element: HTMLVideoElement;
  readonly computer: Computer;
  readonly timeUpdateSeconds: number;
  readonly secondsAhead: number;
  plays(): boolean;
  playsInBackground(): boolean;
  /** Seconds. */
  startsAt(): number;
  report<Event extends keyof SystemPlayerEvents>(event: Event, report: SystemPlayerEvents[Event]): void;
  firstFrame(): void;
  subtitles(texts: readonly string[]): void;
}

const NO_TRACKS: PlaybackTracks = { audio: [], subtitles: [] };

const WAYS: Record<RelayedMedia['form'], StartPlayback> = {
  hls: HlsPlayback,
  dash: DashPlayback,
  'transport-stream': SwitchingPlayback,
  file: SwitchingPlayback,
};

/** One source from its opening to its end. */
export class OpenedSource {
  readonly #source: VideoSource;
  readonly #owner: SourceOwner;
  readonly #end = new AbortController();
  #media: RelayedMedia | null = null;
  #playback: Playback | null = null;
  #isReady = false;
  #hasFirstFrame = false;
  /** The element has it: its position is that of the source. */
  isStarted = false;
  tracks = NO_TRACKS;

  constructor(source: VideoSource, owner: SourceOwner) {
    this.#source = source;
    this.#owner = owner;
  }

  get duration(): number {
    if (!this.#media || this.#media.isLive) return 0;
    const { duration } = this.#owner.element;
    return Number.isFinite(duration) && duration > 0 ? duration : this.#media.duration;
  }

  async open(): Promise<void> {
    this.#owner.report('status', { status: 'loading' });
    try {
      this.#media = await openInTurn(this.#source, this.#end.signal);
    } catch (error) {
      return this.#reportFailure(failureIn(error, 'unreachable'));
    }
    const media = this.#media;
    const videoTracks = videoTracksOf(media);
    const isFile = media.form === 'file' || media.form === 'transport-stream';
    // Such a file is one that only a converter can read.
    if (isFile && videoTracks.length + media.audioTracks.length === 0)
      return this.#reportFailure({ code: 'cannotDecode' });
    if (videoTracks.length > 0 && videoTracks.every(({ supported }) => !supported)) {
      await this.#handOn();
      return this.#owner.report('sourceLoad', { videoTracks, audioTracks: [], subtitleTracks: [] });
    }
    if (media.audioTracks[0] && !canDecode(media.audioTracks[0].codec)) {
      await this.#handOn();
      return this.#reportFailure({ code: 'cannotDecodeSound' });
    }
    // What plays it may fail to load.
    await this.#start(media, videoTracks).catch(() => this.#fail());
  }

  async #start(media: RelayedMedia, videoTracks: SystemPlayerEvents['sourceLoad']['videoTracks']) {
    const { element, computer, startsAt, secondsAhead, report } = this.#owner;
    const Way = media.form === 'hls' && hasTwoFields(media) ? SwitchingPlayback : WAYS[media.form];
    const events: PlaybackEvents = {
      failure: () => void this.#fail(),
      missing: (places) => report('placeMissing', places),
      subtitles: this.#owner.subtitles,
      renewal: this.follow,
      tracksChange: (tracks) => {
        this.tracks = tracks;
        if (!this.isStarted) return;
        report('audioTracksChange', tracks.audio);
        report('subtitleTracksChange', tracks.subtitles);
      },
    };
    this.#playback = new Way(element, media, events, secondsAhead, computer);
    const from = startsAt();
    const tracks = await this.#playback.start(from);
    if (this.#end.signal.aborted) return;
    // A player may have told of more meanwhile.
    if (this.tracks === NO_TRACKS) this.tracks = tracks;
    this.isStarted = true;
    if (startsAt() !== from) element.currentTime = startsAt();
    report('sourceLoad', {
      videoTracks,
      audioTracks: this.tracks.audio,
      subtitleTracks: this.tracks.subtitles,
      beginning: media.beginning,
    });
    this.#listen(media);
    this.follow();
  }

  /** Plays or pauses as the player is asked to. */
  follow = (): void => {
    if (!this.isStarted || this.#end.signal.aborted) return;
    const { element, plays, playsInBackground } = this.#owner;
    followWish(element, plays(), playsInBackground());
  };

  /** A view that came later shows a first frame of its own. */
  watchFirstFrame(): void {
    if (!this.#hasFirstFrame || !this.#media?.videoTracks.length) return;
    this.#owner.element.requestVideoFrameCallback(this.#tellFirstFrame);
  }

  chooseAudio(track: MediaTrack): void {
    const place = this.tracks.audio.indexOf(track);
    if (place < 0) return;
    const { codec = '' } = this.#media?.audioTracks[place] ?? {};
    const isConverted = this.#playback instanceof SwitchingPlayback && hasConverter();
    if (isConverted || canDecode(codec)) this.#playback?.chooseAudio(place);
    else void this.#reportFailure({ code: 'cannotDecodeSound' });
  }

  chooseSubtitles(track: MediaTrack | null): void {
    const place = track ? this.tracks.subtitles.indexOf(track) : -1;
    if (this.isStarted) this.#playback?.chooseSubtitles(place < 0 ? null : place);
  }

  async end(): Promise<void> {
    this.#end.abort();
    await this.#close();
  }

  #listen(media: RelayedMedia): void {
    const { element, timeUpdateSeconds, report } = this.#owner;
    const { signal } = this.#end;
    watchPlayback(element, {
      hasPicture: media.videoTracks.length > 0,
      everyMs: timeUpdateSeconds * 1000,
      onFirstFrame: this.#tellFirstFrame,
      onProgress: () => {
        const { currentTime, buffered } = element;
        const bufferedPosition = buffered.length > 0 ? buffered.end(buffered.length - 1) : currentTime;
        report('timeUpdate', { currentTime, bufferedPosition });
      },
      onSilence: () => void this.#fail(),
      signal,
    });
    element.addEventListener('ended', this.#reachEnd, { signal });
    whenWishMatters(element, this.follow, signal);
    element.addEventListener('loadeddata', this.#becomeReady, { signal });
    element.addEventListener('seeked', this.#becomeReady, { signal });
    if (element.readyState >= HTMLMediaElement.HAVE_CURRENT_DATA) this.#becomeReady();
  }

  readonly #becomeReady = () => {
    if (!this.#isReady) this.#owner.report('status', { status: 'readyToPlay' });
    this.#isReady = true;
  };

  readonly #tellFirstFrame = () => {
    if (this.#end.signal.aborted) return;
    this.#becomeReady();
    this.#hasFirstFrame = true;
    if (this.#media) void mediaRelay.noteFirstFrame(this.#media.id).catch(() => {});
    this.#owner.firstFrame();
  };

  readonly #reachEnd = () => {
    const { element, report } = this.#owner;
    // What ends in place of a channel was a notice, and the channel may come now.
    const isChannel = this.#source.duration === undefined || this.#media?.isLive;
    const isWhole = !isChannel && element.currentTime >= this.duration - END_TOLERANCE_SECONDS;
    if (!isWhole) return void this.#fail();
    // Whoever lets it play again hears so.
    this.#isReady = false;
    report('ended', undefined);
  };

  /** The element calls everything a format error: the relay knows whether the provider was the cause. */
  async #fail(): Promise<void> {
    const cannotDecode = hasStumbled(this.#owner.element);
    const failure = this.#media && (await mediaRelay.lastFailure(this.#media.id).catch(() => null));
    const isCause = failure?.status !== undefined || failure?.code === 'away';
    // Whatever else ended it, it did play.
    const hasBrokenOff = this.#hasFirstFrame && !isCause && !cannotDecode;
    await this.#reportFailure(hasBrokenOff ? { code: 'brokenOff' } : (failure ?? { code: 'cannotDecode' }));
  }

  async #reportFailure(failure: MediaFailure): Promise<void> {
    if (this.#end.signal.aborted) return;
    this.#end.abort();
    // The provider may allow no other connection while this one is open.
    await this.#close();
    this.#owner.report('status', {
      status: 'error',
      error: { message: describeFailure(failure), failure },
    });
  }

  /** The other player plays it. */
  async #handOn(): Promise<void> {
    if (!this.#media || !hasConverter()) return this.#close();
    handOn(this.#source, this.#media);
    this.#media = null;
  }

  async #close(): Promise<void> {
    const [media, playback] = [this.#media, this.#playback];
    this.#playback = null;
    if (!media) return;
    const closing = Promise.allSettled([playback?.end(), mediaRelay.close(media.id)]);
    closeInTurn(closing);
    await closing;
  }
}

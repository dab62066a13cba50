import { keepPicture } from '../media/keepPicture';
import { isTooWeak, type StopWatch, watchStops } from '../media/watchStops';
import { mediaRelay, type RelayedMedia, type RelayedTrack } from '../mediaRelay';
import { CueTrack } from '../playerKit/CueTrack';
import { ConvertedPlayback } from './ConvertedPlayback';
import { canDecode } from './canDecode';
import { FilePlayback } from './FilePlayback';
import { hasTwoFields } from './hasTwoFields';
import { PlainHlsPlayback } from './PlainHlsPlayback';
import type { PlainPlayback, TrackChoice } from './PlainPlayback';
import { describeTracks, type Playback, type PlaybackEvents, type PlaybackTracks } from './Playback';
import { subtitlesOf } from './subtitlesOf';
import { TransportPlayback } from './TransportPlayback';

/**
 * Plays a file or a stream, of which the browser itself can choose no tracks: each choice begins anew where playback
 * is. Subtitles, and sounds that the browser cannot decode, come through the converter for as long as people want them,
 * and so do pictures of two fields: all that moves in them would have combs.
 */
export class SwitchingPlayback implements Playback {
  readonly #element: HTMLVideoElement;
  #media: RelayedMedia;
  readonly #events: PlaybackEvents;
  readonly #secondsAhead: number;
  readonly #cues: CueTrack;
  readonly #subtitles: readonly RelayedTrack[];
  #choice: TrackChoice = { from: 0, audio: 0, subtitles: null, leavesFields: isTooWeak() };
  #present: PlainPlayback;
  #dropPicture = () => {};
  #watch: StopWatch | null = null;
  #hasEnded = false;

  constructor(element: HTMLVideoElement, media: RelayedMedia, events: PlaybackEvents, secondsAhead: number) {
    this.#element = element;
    this.#media = media;
    this.#events = events;
    this.#secondsAhead = secondsAhead;
    this.#cues = new CueTrack(element, events.subtitles);
    this.#subtitles = subtitlesOf(media);
    this.#present = this.#createPlayback();
  }

  async start(from: number): Promise<PlaybackTracks> {
    this.#choice = { ...this.#choice, from };
    void this.#awaitDescription();
    await this.#present.start(this.#choice);
    return { audio: describeTracks(this.#media.audioTracks), subtitles: describeTracks(this.#subtitles) };
  }

  chooseAudio(audio: number): void {
    if (audio !== this.#choice.audio) void this.#change({ audio });
  }

  chooseSubtitles(place: number | null): void {
    const subtitles = this.#subtitles[place ?? -1]?.number ?? null;
    if (subtitles !== this.#choice.subtitles) void this.#change({ subtitles });
  }

  end(): void {
    this.#hasEnded = true;
    this.#watch?.end();
    this.#dropPicture();
    this.#present.end();
    this.#element.removeAttribute('src');
    this.#element.load();
  }

  /** The relay sees it before the browser has a picture to show. */
  async #awaitDescription(): Promise<void> {
    const { form, videoTracks } = this.#media;
    if (form !== 'transport-stream' || videoTracks.every(({ width }) => width)) return;
    const media = await mediaRelay.describe(this.#media.id).catch(() => this.#media);
    if (this.#hasEnded) return;
    this.#media = media;
    if (hasTwoFields(media)) await this.#change({});
  }

  async #change(part: Partial<TrackChoice>): Promise<void> {
    this.#choice = { ...this.#choice, ...part, from: this.#present.position };
    if (this.#element.readyState >= HTMLMediaElement.HAVE_CURRENT_DATA) {
      this.#dropPicture();
      this.#dropPicture = keepPicture(this.#element);
    }
    this.#present.end();
    if (part.subtitles !== undefined) this.#cues.clear();
    this.#present = this.#createPlayback();
    await this.#present.start(this.#choice);
    this.#element.requestVideoFrameCallback(this.#dropPicture);
    this.#events.renewal();
  }

  #createPlayback(): PlainPlayback {
    const { form, isLive, audioTracks } = this.#media;
    const { audio, subtitles, leavesFields } = this.#choice;
    const mendsFields = !leavesFields && hasTwoFields(this.#media);
    this.#watch?.end();
    // Rather combs than a picture that stops.
    const leaveFields = () => void this.#change({ leavesFields: true });
    this.#watch = mendsFields ? watchStops(this.#element, leaveFields) : null;
    const isAnother = audio > 0 && (form === 'hls' || !canDecode(audioTracks[audio]?.codec ?? ''));
    if (mendsFields || subtitles !== null || isAnother)
      return new ConvertedPlayback(this.#element, this.#media, this.#events, {
        cue: (cue) => this.#cues.add(cue),
        late: () => this.#watch?.giveUp(),
      });
    if (form === 'hls')
      return new PlainHlsPlayback(this.#element, this.#media, this.#events, this.#secondsAhead);
    const Way = form === 'transport-stream' && isLive ? TransportPlayback : FilePlayback;
    return new Way(this.#element, this.#media, this.#events);
  }
}

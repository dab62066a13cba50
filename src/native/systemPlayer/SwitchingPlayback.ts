import type { Computer } from '../media/Computer';
import { keepPicture } from '../media/keepPicture';
import { hasStumbled, PictureCourse } from '../media/PictureCourse';
import type { StopWatch } from '../media/watchStops';
import { mediaRelay, type RelayedMedia, type RelayedTrack } from '../mediaRelay';
import { CueTrack } from '../playerKit/CueTrack';
import { ConvertedPlayback } from './ConvertedPlayback';
import { canDecode } from './canDecode';
import { FilePlayback } from './FilePlayback';
import { hasTwoFields, knownPicture } from './knownPicture';
import { PlainHlsPlayback } from './PlainHlsPlayback';
import type { PlainPlayback, TrackChoice } from './PlainPlayback';
import { describeTracks, type Playback, type PlaybackEvents, type PlaybackTracks } from './Playback';
import { subtitlesOf } from './subtitlesOf';
import { TransportPlayback } from './TransportPlayback';

/**
 * Plays a file or a stream, of which the browser itself can choose no tracks: each choice begins anew where playback
 * is. Subtitles, and sounds that the browser cannot decode, come through the converter for as long as people want them,
 * and so do pictures of two fields, in which all that moves would have combs, and those that the browser stumbles over.
 */
export class SwitchingPlayback implements Playback {
  readonly #element: HTMLVideoElement;
  #media: RelayedMedia;
  readonly #events: PlaybackEvents;
  readonly #secondsAhead: number;
  readonly #cues: CueTrack;
  readonly #subtitles: readonly RelayedTrack[];
  readonly #pictures: PictureCourse;
  readonly #end = new AbortController();
  #choice: TrackChoice = { from: 0, audio: 0, subtitles: null };
  #present: PlainPlayback;
  #dropPicture = () => {};
  #watch: StopWatch | null = null;

  constructor(
    element: HTMLVideoElement,
    media: RelayedMedia,
    events: PlaybackEvents,
    secondsAhead: number,
    computer: Computer,
  ) {
    this.#element = element;
    this.#media = media;
    this.#events = { ...events, failure: () => this.#getOverPictures() || events.failure() };
    this.#secondsAhead = secondsAhead;
    this.#pictures = new PictureCourse(computer);
    this.#cues = new CueTrack(element, events.subtitles);
    this.#subtitles = subtitlesOf(media);
    this.#present = this.#createPlayback();
  }

  async start(from: number): Promise<PlaybackTracks> {
    this.#choice = { ...this.#choice, from };
    // Not every way of playing tells of it.
    this.#element.addEventListener('error', () => this.#getOverPictures(), { signal: this.#end.signal });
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
    this.#end.abort();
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
    if (this.#end.signal.aborted) return;
    this.#media = media;
    if (hasTwoFields(media)) await this.#change({});
  }

  /** Goes on where the browser has failed to decode pictures. False where something else has failed. */
  #getOverPictures(): boolean {
    const picture = knownPicture(this.#media);
    const isCopied = picture !== null && this.#pictures.workOn(picture) === 'copied';
    if (!isCopied || !hasStumbled(this.#element)) return false;
    void this.#change({}, this.#pictures.stumble(this.#element, this.#media.isLive));
    return true;
  }

  async #change(part: Partial<TrackChoice>, leap = 0): Promise<void> {
    this.#choice = { ...this.#choice, ...part, from: this.#present.position + leap };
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
    const { audio, subtitles } = this.#choice;
    const picture = knownPicture(this.#media);
    this.#choice.pictures = this.#pictures.wish;
    this.#watch?.end();
    this.#watch =
      picture &&
      this.#pictures.watch(
        this.#element,
        picture,
        () => mediaRelay.isWaiting(this.#media.id),
        () => void this.#change({}),
      );
    const isMadeAnew = picture !== null && this.#pictures.workOn(picture) !== 'copied';
    const isAnother = audio > 0 && (form === 'hls' || !canDecode(audioTracks[audio]?.codec ?? ''));
    if (isMadeAnew || subtitles !== null || isAnother)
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

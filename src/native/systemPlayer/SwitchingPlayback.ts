import { keepPicture } from '../media/keepPicture';
import type { RelayedMedia, RelayedTrack } from '../mediaRelay';
import { CueTrack } from '../playerKit/CueTrack';
import { ConvertedPlayback } from './ConvertedPlayback';
import { canDecode } from './canDecode';
import { FilePlayback } from './FilePlayback';
import type { PlainPlayback, TrackChoice } from './PlainPlayback';
import { describeTracks, type Playback, type PlaybackEvents, type PlaybackTracks } from './Playback';
import { subtitlesOf } from './subtitlesOf';
import { TransportPlayback } from './TransportPlayback';

/**
 * Plays a file or a transport stream, of which the browser itself can choose no tracks: each choice begins anew where
 * playback is. Subtitles, and sounds that the browser cannot decode, come through the converter for as long as people
 * want them.
 */
export class SwitchingPlayback implements Playback {
  readonly #element: HTMLVideoElement;
  readonly #media: RelayedMedia;
  readonly #events: PlaybackEvents;
  readonly #cues: CueTrack;
  readonly #subtitles: readonly RelayedTrack[];
  #choice: TrackChoice = { from: 0, audio: 0, subtitles: null };
  #present: PlainPlayback;
  #dropPicture = () => {};

  constructor(element: HTMLVideoElement, media: RelayedMedia, events: PlaybackEvents) {
    this.#element = element;
    this.#media = media;
    this.#events = events;
    this.#cues = new CueTrack(element, events.subtitles);
    this.#subtitles = subtitlesOf(media);
    this.#present = this.#createPlayback();
  }

  async start(from: number): Promise<PlaybackTracks> {
    this.#choice = { ...this.#choice, from };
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
    this.#dropPicture();
    this.#present.end();
    this.#element.removeAttribute('src');
    this.#element.load();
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
    const { audio, subtitles } = this.#choice;
    if (subtitles !== null || (audio > 0 && !canDecode(audioTracks[audio]?.codec ?? '')))
      return new ConvertedPlayback(this.#element, this.#media, this.#events, (cue) => this.#cues.add(cue));
    const Way = form === 'transport-stream' && isLive ? TransportPlayback : FilePlayback;
    return new Way(this.#element, this.#media, this.#events);
  }
}

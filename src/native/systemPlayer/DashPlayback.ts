import type shaka from 'shaka-player';
import type { RelayedMedia } from '../mediaRelay';
import { describeTracks, type Playback, type PlaybackEvents, type PlaybackTracks } from './Playback';

/** Plays manifests with their qualities, sound tracks and subtitles. */
export class DashPlayback implements Playback {
  readonly #element: HTMLVideoElement;
  readonly #media: RelayedMedia;
  readonly #events: PlaybackEvents;
  readonly #secondsAhead: number;
  #player: shaka.Player | null = null;
  #hasEnded = false;

  constructor(element: HTMLVideoElement, media: RelayedMedia, events: PlaybackEvents, secondsAhead: number) {
    this.#element = element;
    this.#media = media;
    this.#events = events;
    this.#secondsAhead = secondsAhead;
  }

  async start(from: number): Promise<PlaybackTracks> {
    const { default: library } = await import('shaka-player/dist/shaka-player.dash.js');
    if (this.#hasEnded) return { audio: [], subtitles: [] };
    const player = new library.Player();
    this.#player = player;
    player.addEventListener('error', (event) => {
      const { severity } = (event as Event & { detail: shaka.util.Error }).detail;
      // It tries again by itself after the others, such as a live manifest that did not come once.
      if (severity === library.util.Error.Severity.CRITICAL) this.#events.failure();
    });
    player.configure({
      streaming: { rebufferingGoal: 0.5, bufferingGoal: this.#secondsAhead, bufferBehind: 30 },
      // The library counts the arguments.
      textDisplayFactory: (_player: shaka.Player) => new ActiveTexts(this.#element, this.#events.subtitles),
    });
    await player.attach(this.#element);
    try {
      await player.load(new URL(this.#media.address, location.href).href, from > 0 ? from : null);
    } catch {
      this.#events.failure();
    }
    const audio = this.#audio().map(({ language, label }, place) => ({
      id: String(place),
      language,
      label: label ?? null,
    }));
    const subtitles = player
      .getTextTracks()
      .map(({ id, language, label }) => ({ id: String(id), language, label: label ?? null }));
    return {
      audio: audio.length > 0 ? audio : describeTracks(this.#media.audioTracks).slice(0, 1),
      subtitles,
    };
  }

  chooseAudio(place: number): void {
    const track = this.#audio()[place];
    if (track) this.#player?.selectAudioTrack(track);
  }

  chooseSubtitles(place: number | null): void {
    const track = place === null ? undefined : this.#player?.getTextTracks()[place];
    this.#player?.selectTextTrack(track ?? null);
    if (!track) this.#events.subtitles([]);
  }

  async end(): Promise<void> {
    this.#hasEnded = true;
    await this.#player?.destroy();
    this.#player = null;
  }

  #audio(): shaka.extern.AudioTrack[] {
    return this.#player?.getAudioTracks() ?? [];
  }
}

/** Keeps the texts that the library has read, and tells those of the moment. */
class ActiveTexts implements shaka.extern.TextDisplayer {
  readonly #end = new AbortController();
  #cues: shaka.text.Cue[] = [];
  #isVisible = false;

  constructor(element: HTMLVideoElement, tell: (texts: string[]) => void) {
    const read = () => {
      const isNow = ({ startTime, endTime }: shaka.text.Cue) =>
        startTime <= element.currentTime && element.currentTime < endTime;
      if (this.#isVisible) tell(this.#cues.filter(isNow).map(textOf));
    };
    element.addEventListener('timeupdate', read, { signal: this.#end.signal });
  }

  append(cues: shaka.text.Cue[]): void {
    this.#cues.push(...cues);
  }

  remove(start: number, end: number): boolean {
    this.#cues = this.#cues.filter(({ startTime, endTime }) => startTime < start || endTime > end);
    return !this.#end.signal.aborted;
  }

  configure(): void {}
  setTextLanguage(): void {}
  isTextVisible = () => this.#isVisible;

  setTextVisibility(isVisible: boolean): void {
    this.#isVisible = isVisible;
  }

  async destroy(): Promise<void> {
    this.#end.abort();
  }
}

const textOf = ({ payload, nestedCues }: shaka.text.Cue): string =>
  payload || nestedCues.map(textOf).join('');

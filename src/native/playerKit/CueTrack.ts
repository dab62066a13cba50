import type { Cue } from './ConvertedItem';

/** The texts of an element, which the browser times and the app draws. */
export class CueTrack {
  readonly #element: HTMLVideoElement;
  readonly #track: TextTrack;
  readonly #tell: (texts: readonly string[]) => void;
  #delay = 0;
  #shown = '';

  constructor(element: HTMLVideoElement, tell: (texts: readonly string[]) => void) {
    this.#element = element;
    this.#tell = tell;
    this.#track = element.addTextTrack('subtitles');
    this.#track.mode = 'hidden';
    this.#track.addEventListener('cuechange', () => this.#show());
  }

  /** After a seek, those that are here come again. */
  add({ start, end, text }: Cue): void {
    const cue = new VTTCue(start + this.#delay, end + this.#delay, text);
    const isHere = [...(this.#track.cues ?? [])].some(
      (other) => Math.abs(other.startTime - cue.startTime) < 0.01 && (other as VTTCue).text === text,
    );
    if (isHere) return;
    this.#track.addCue(cue);
    this.#show();
  }

  /** Seconds by which they come later. */
  setDelay(delay: number): void {
    for (const cue of [...(this.#track.cues ?? [])]) {
      cue.startTime += delay - this.#delay;
      cue.endTime += delay - this.#delay;
    }
    this.#delay = delay;
    this.#show();
  }

  clear(): void {
    for (const cue of [...(this.#track.cues ?? [])]) this.#track.removeCue(cue);
    this.#show();
  }

  /** The browser itself reports only what its clock changes, and nothing in a pause. */
  #show(): void {
    const { currentTime } = this.#element;
    const active = [...(this.#track.cues ?? [])].filter(
      ({ startTime, endTime }) => startTime <= currentTime && currentTime < endTime,
    );
    const texts = active.map((cue) => (cue as VTTCue).text);
    if (texts.join('\n\n') !== this.#shown) this.#tell(texts);
    this.#shown = texts.join('\n\n');
  }
}

import type { Cue } from './ConvertedItem';

/** The texts of an element, which the browser times and the app draws. */
export class CueTrack {
  readonly #track: TextTrack;
  readonly #tell: (texts: readonly string[]) => void;
  #delay = 0;

  constructor(element: HTMLVideoElement, tell: (texts: readonly string[]) => void) {
    this.#tell = tell;
    this.#track = element.addTextTrack('subtitles');
    this.#track.mode = 'hidden';
    this.#track.addEventListener('cuechange', () => {
      tell([...(this.#track.activeCues ?? [])].map((cue) => (cue as VTTCue).text));
    });
  }

  /** After a seek, those that are here come again. */
  add({ start, end, text }: Cue): void {
    const cue = new VTTCue(start + this.#delay, end + this.#delay, text);
    const isHere = [...(this.#track.cues ?? [])].some(
      (other) => Math.abs(other.startTime - cue.startTime) < 0.01 && (other as VTTCue).text === text,
    );
    if (!isHere) this.#track.addCue(cue);
  }

  /** Seconds by which they come later. */
  setDelay(delay: number): void {
    for (const cue of [...(this.#track.cues ?? [])]) {
      cue.startTime += delay - this.#delay;
      cue.endTime += delay - this.#delay;
    }
    this.#delay = delay;
  }

  clear(): void {
    for (const cue of [...(this.#track.cues ?? [])]) this.#track.removeCue(cue);
    // The browser reports only what its clock changes.
    this.#tell([]);
  }
}

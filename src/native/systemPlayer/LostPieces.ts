import type { ErrorData } from 'hls.js';

const GONE = new Set([404, 410]);
/** So often a server is asked for a piece before it counts as lost. */
const QUESTIONS = 3;
/** Seconds by which the places of a piece differ between picture and sound. */
const TOLERANCE = 0.5;

interface Piece {
  start: number;
  end: number;
}

/** Lets a film go on behind a piece that its server has lost, once nothing before it is left to play. */
export class LostPieces {
  readonly #element: HTMLMediaElement;
  #missing: Piece | null = null;
  #questions = 0;
  #leaptTo = Number.NaN;

  constructor(element: HTMLMediaElement, signal: AbortSignal) {
    this.#element = element;
    element.addEventListener('waiting', this.#leap, { signal });
  }

  /** Whether the film can go on without what could not be loaded. */
  note({ frag, response }: Pick<ErrorData, 'response'> & { frag?: Piece }): boolean {
    // With two in a row, more than a moment is lost.
    if (!frag || !GONE.has(response?.code ?? 0) || isNear(frag.start, this.#leaptTo)) return false;
    if (!isNear(frag.start, this.#missing?.start)) this.#questions = 0;
    this.#missing = frag;
    this.#questions += 1;
    this.#leap();
    return true;
  }

  readonly #leap = (): void => {
    const { currentTime, readyState } = this.#element;
    if (!this.#missing || this.#questions < QUESTIONS || readyState >= HTMLMediaElement.HAVE_FUTURE_DATA)
      return;
    const { start, end } = this.#missing;
    if (currentTime < start - TOLERANCE || currentTime >= end) return;
    this.#leaptTo = end;
    this.#element.currentTime = end;
  };
}

const isNear = (one: number, other = Number.NaN) => Math.abs(one - other) < TOLERANCE;

import {
  isLarge,
  type KnownPicture,
  type PictureWish,
  type PictureWork,
  workOn,
} from '../playerKit/pictureWork';
import type { Computer } from './Computer';
import { type StopWatch, watchStops } from './watchStops';

/** Packets are lost on any way now and then. More often than that, it is the stream. */
const RARE_MS = 60_000;
/** With fewer pictures behind it, the browser could not even begin. */
const BEGINNING = 50;

/** The browser decodes ahead of what it shows, and begins with the picture before its place that needs no others. */
const SECONDS_TO_LEAP = 2.5;

/** Whether the browser has failed to decode what plays. Every other error is no fault of the pictures. */
export const hasStumbled = ({ error }: HTMLMediaElement): boolean =>
  error?.code === MediaError.MEDIA_ERR_DECODE;

/** What is made of the pictures of one stream: the best that this computer does in time and that its browser takes. */
export class PictureCourse {
  readonly #computer: Computer;
  #smallIsLate: boolean;
  #wholeIsLate: boolean;
  /** What has come late in this stream. */
  readonly #late = new Set<PictureWork>();
  #copyFails: 'never' | 'later' | 'at once' = 'never';
  #stumbledAt = Number.NEGATIVE_INFINITY;

  constructor(computer: Computer) {
    this.#computer = computer;
    this.#smallIsLate = computer.isTooWeakFor('small');
    this.#wholeIsLate = this.#smallIsLate || computer.isTooWeakFor('whole');
  }

  get wish(): PictureWish {
    // Rather combs, or a stop now and then, than a picture that always stops.
    const leavesFields = this.#smallIsLate && this.#copyFails !== 'at once';
    const encodes = this.#copyFails !== 'never' && !leavesFields;
    return { encodes, makesSmall: this.#wholeIsLate, leavesFields };
  }

  workOn(picture: KnownPicture): PictureWork {
    return workOn(picture, this.wish);
  }

  /**
   * Watches whether what is made of a picture comes in time, and calls where less is to be made of it. Nothing is
   * watched where there is no less.
   * @param isWaiting whether somebody waits for the provider: that is no fault of this computer
   */
  watch(
    element: HTMLMediaElement,
    picture: KnownPicture,
    isWaiting: () => Promise<boolean>,
    run: () => void,
  ): StopWatch | null {
    const work = this.workOn(picture);
    if (work === 'copied') return null;
    return watchStops(element, {
      isWaiting,
      onStrong: () => this.#computer.noteInTime(work),
      onTooWeak: () => {
        // Small pictures are tried again where the browser does not take any others. UHD says nothing of other streams.
        if (!this.#late.has(work) && !isLarge(picture)) this.#computer.noteLate(work);
        this.#late.add(work);
        if (work === 'whole') this.#wholeIsLate = true;
        else this.#smallIsLate = true;
        if (this.workOn(picture) !== work) run();
      },
    });
  }

  /**
   * The browser has stumbled over pictures that it got as they came.
   * @param isLive what it has lost is nowhere else
   * @returns the seconds to leave out, since it gets those behind them in the same way
   */
  stumble(element: HTMLVideoElement, isLive: boolean): number {
    const now = performance.now();
    const isRare = isLive && now - this.#stumbledAt > RARE_MS;
    this.#stumbledAt = now;
    if (element.getVideoPlaybackQuality().totalVideoFrames < BEGINNING) this.#copyFails = 'at once';
    else if (!this.#wholeIsLate || !isRare) this.#copyFails = 'later';
    return this.wish.encodes ? 0 : SECONDS_TO_LEAP;
  }
}

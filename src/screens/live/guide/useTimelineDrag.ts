import { useEffect, useState } from 'react';
import { isTV } from '../../../core/device/runtimePlatform';
import { clock } from '../../../native/clock';
import type { Guide } from './guideContext';

/** How fast the hours come to rest once the finger has let go, as lists do. */
const SLOWING_MS = 325;
/** In pixels a millisecond: slower than this they stand. */
const SLOWEST = 0.05;
/** A finger that has rested for so long throws nothing. */
const REST_MS = 60;

interface PointerEvent {
  nativeEvent: { clientX: number; pointerType: string };
}

/** Moves the hours with a finger, and on for a while when it lets them go. */
class TimelineDrag {
  readonly #guide;
  #last: { pointerX: number; at: number } | null = null;
  #speed = 0;
  #stop = () => {};

  constructor(guide: Guide) {
    this.#guide = guide;
  }

  readonly handlers = {
    onPointerDown: ({ nativeEvent: { clientX, pointerType } }: PointerEvent) => {
      this.#stop();
      // The end of a drag with a mouse is a click on what lies under it.
      if (pointerType === 'mouse') return;
      this.#last = { pointerX: clientX, at: clock.monotonicNow() };
      this.#speed = 0;
    },
    onPointerMove: ({ nativeEvent: { clientX } }: PointerEvent) => {
      if (!this.#last) return;
      const at = clock.monotonicNow();
      const moved = this.#last.pointerX - clientX;
      this.#speed = moved / Math.max(1, at - this.#last.at);
      this.#last = { pointerX: clientX, at };
      this.#move(moved);
    },
    onPointerUp: () => this.#letGo(),
    onPointerLeave: () => this.#letGo(),
    // Two fingers on the pad of a laptop, or a wheel with the shift key.
    onWheel: ({ nativeEvent }: { nativeEvent: { deltaX: number } }) => this.#move(nativeEvent.deltaX),
    // The list has taken the finger over: it moves up or down.
    onPointerCancel: () => {
      this.#last = null;
    },
  };

  end(): void {
    this.#stop();
  }

  #letGo(): void {
    if (!this.#last) return;
    let { at } = this.#last;
    this.#last = null;
    if (clock.monotonicNow() - at > REST_MS) return;
    const glide = () => {
      const now = clock.monotonicNow();
      this.#speed *= Math.exp((at - now) / SLOWING_MS);
      const before = this.#guide.scrollX.current;
      this.#move(this.#speed * (now - at));
      at = now;
      if (Math.abs(this.#speed) < SLOWEST || this.#guide.scrollX.current === before) return;
      this.#stop = clock.nextFrame(glide);
    };
    this.#stop = clock.nextFrame(glide);
  }

  #move(pixels: number): void {
    const { view, scrollX } = this.#guide;
    view.scrollTo(scrollX.current + pixels);
  }
}

/** By touch the hours move sideways with the finger; up and down is the list's own. */
export function useTimelineDrag(guide: Guide) {
  const [drag] = useState(() => new TimelineDrag(guide));
  useEffect(() => () => drag.end(), [drag]);
  return isTV ? undefined : drag.handlers;
}

import type { RemoteEvent } from '../../ui/ui';

export const TV_SEEK_SINGLE_STEP_MS = 10_000;
export const TV_SEEK_REPEAT_STEP_MS = 30_000;
export const TV_SEEK_REPEAT_CADENCE_MS = 180;

/** The last step that a seek bar took. */
export interface TvSeekMemory {
  direction?: 'left' | 'right';
  acceptedAt: number;
}

export const NO_TV_SEEK: TvSeekMemory = { acceptedAt: 0 };

/** A press is a small step, a held key takes large ones at a bearable pace. Null: too soon. */
export function resolveTVSeekBarStep(input: {
  direction: 'left' | 'right';
  event: Pick<RemoteEvent, 'eventKeyAction'>;
  now: number;
  previous: TvSeekMemory;
}): { deltaMs: number; nextMemory: TvSeekMemory } | null {
  const { direction, event, now, previous } = input;
  const isHeld = event.eventKeyAction === 2;
  const isTooSoon = now - previous.acceptedAt < TV_SEEK_REPEAT_CADENCE_MS;
  if (isHeld && direction === previous.direction && isTooSoon) return null;
  const step = isHeld ? TV_SEEK_REPEAT_STEP_MS : TV_SEEK_SINGLE_STEP_MS;
  return {
    deltaMs: direction === 'left' ? -step : step,
    nextMemory: { direction, acceptedAt: now },
  };
}

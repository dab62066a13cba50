export type ShouldContinue = () => boolean;

/** Callers stop a load by its signal or by a test of their own: gives both as one test. */
export function createShouldContinue({
  signal,
  shouldContinue,
}: {
  signal?: AbortSignal;
  shouldContinue?: ShouldContinue;
}): ShouldContinue {
  return () => !signal?.aborted && shouldContinue?.() !== false;
}

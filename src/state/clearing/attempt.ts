import { logger } from '../../core/logging/logger';

/** For steps that do not hang on each other: a failure is logged, and the next one goes on. Tells whether it worked. */
export async function attempt(failure: string, step: () => Promise<unknown>): Promise<boolean> {
  try {
    await step();
    return true;
  } catch (error) {
    logger.warn(failure, error);
    return false;
  }
}

type Step = readonly [failure: string, run: () => Promise<unknown>];

/** Tries all steps, and then throws what the first failed one did. */
export async function attemptAll(steps: readonly Step[]): Promise<void> {
  const errors: unknown[] = [];
  for (const [failure, run] of steps) {
    await attempt(failure, () =>
      run().catch((error) => {
        errors.push(error);
        throw error;
      }),
    );
  }
  if (errors.length > 0) throw errors[0];
}

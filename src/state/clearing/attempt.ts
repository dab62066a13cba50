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

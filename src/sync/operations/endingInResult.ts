import {
  blocked,
  type ProviderSyncBlocked,
  type ProviderSyncBlockedReason,
} from '../../state/providerSync/ProviderSyncResult';

/** Ends an operation from within one of its steps. It never leaves `endingInResult`. */
class Stopped extends Error {
  constructor(readonly result: object) {
    super('The operation has ended');
  }
}

/** Runs an operation whose steps may end it; their result is the operation's. Unexpected failures pass through. */
export async function endingInResult<T extends object>(
  operation: () => Promise<T>,
): Promise<T | ProviderSyncBlocked> {
  try {
    return await operation();
  } catch (error) {
    if (error instanceof Stopped) return error.result as T;
    throw error;
  }
}

export function endWith(result: object): never {
  throw new Stopped(result);
}

export function endBlocked(reason: ProviderSyncBlockedReason): never {
  endWith(blocked(reason));
}

/** A step whose failure ends the operation for this reason. */
export async function orBlocked<T>(
  reason: ProviderSyncBlockedReason,
  step: () => T | Promise<T>,
): Promise<T> {
  try {
    return await step();
  } catch (error) {
    if (error instanceof Stopped) throw error;
    endBlocked(reason);
  }
}

export function assertCurrent({ isOperationCurrent }: { isOperationCurrent(): boolean }): void {
  if (!isOperationCurrent()) endBlocked('staleOperation');
}

import type { ControllerPersistence } from './ControllerPersistence';

interface StoreOwner {
  readonly persistence: Pick<ControllerPersistence, 'suspend' | 'resume'>;
}

/**
 * Hands the stored values of these controllers to `work`, which writes them itself, together with whatever must change
 * with them, and then tells the controllers. They write nothing until it has ended; when several work at the same time,
 * until the last one has.
 */
export async function takeOver<T>(owners: readonly StoreOwner[], work: () => Promise<T>): Promise<T> {
  const written = owners.map(({ persistence }) => persistence.suspend());
  try {
    await Promise.all(written);
    return await work();
  } finally {
    for (const { persistence } of owners) persistence.resume();
  }
}

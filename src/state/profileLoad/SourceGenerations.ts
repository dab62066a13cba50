import { createAsyncMutationQueue } from '../../core/timing/createAsyncMutationQueue';
import { getProviderLibrarySourceGeneration } from '../../library/catalogue/providerLibrary';
import { clock } from '../../native/clock';

const NUMBER_AT_END = /(?:^|[-:])(\d+)$/;

function lastNumber(generation: string | undefined): number {
  const number = Number(NUMBER_AT_END.exec(generation ?? '')?.[1]);
  return Number.isSafeInteger(number) ? number : 0;
}

/** Numbers the loads of each provider: the library refuses an import that is older than what it shows. */
export class SourceGenerations {
  readonly #inQueue = createAsyncMutationQueue();
  readonly #last = new Map<string, number>();

  readonly nextProviderSourceGeneration = (profileId: string): Promise<string> =>
    this.#inQueue(async () => {
      const last =
        this.#last.get(profileId) ?? lastNumber(await getProviderLibrarySourceGeneration(profileId));
      const number = Math.max(clock.now(), last + 1);
      this.#last.set(profileId, number);
      return `provider:${profileId}:${number}`;
    });
}

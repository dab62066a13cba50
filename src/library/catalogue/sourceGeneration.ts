const NUMBER_AT_END = /(?:^|[-:])(\d+)$/;

function generationNumber(generation: string): number {
  return Number(NUMBER_AT_END.exec(generation)?.[1] ?? Number.NaN);
}

/** Whether an import of `candidate` comes after a later load of the same provider was published. */
export function isOlderProviderLibraryGeneration(
  candidate: string | null | undefined,
  stored: string | null | undefined,
): boolean {
  if (!candidate || !stored || candidate === stored) return false;
  const [own, published] = [generationNumber(candidate), generationNumber(stored)];
  return Number.isSafeInteger(own) && Number.isSafeInteger(published) && own <= published;
}

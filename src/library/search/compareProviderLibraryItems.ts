const collator = new Intl.Collator();

/** The providers' own order, then the name. */
export function compareProviderLibraryItems(
  a: { id: string; name: string; providerOrder?: number },
  b: { id: string; name: string; providerOrder?: number },
): number {
  return (
    (a.providerOrder ?? 0) - (b.providerOrder ?? 0) ||
    collator.compare(a.name, b.name) ||
    collator.compare(String(a.id), String(b.id))
  );
}

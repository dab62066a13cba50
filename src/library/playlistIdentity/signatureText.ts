/** A field as it counts for identities: case, width and spacing of the writing make no difference. */
export function signatureText(value: string | undefined): string {
  return (value ?? '').normalize('NFKC').trim().toLowerCase().replace(/\s+/g, ' ');
}

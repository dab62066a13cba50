import { PLAIN_WORDS } from '../normalizeProviderLibrarySearchText';

/** A field as it counts for identities: case, width and spacing of the writing make no difference. */
export function signatureText(value: string | undefined): string {
  if (!value) return '';
  if (PLAIN_WORDS.test(value)) return value.toLowerCase();
  return value.normalize('NFKC').trim().toLowerCase().replace(/\s+/g, ' ');
}

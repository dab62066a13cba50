/** What a field says of itself, as the DOM names it. */
export interface CapitalsWish {
  type: string;
  autocapitalize: string;
  textBefore: string;
}

const NEVER = new Set(['password', 'url', 'email']);

/** Whether the next letter is a capital, as on any keyboard that writes by itself what a field asks for. */
export function wantsCapital({ type, autocapitalize, textBefore }: CapitalsWish): boolean {
  if (NEVER.has(type)) return false;
  if (autocapitalize === 'characters') return true;
  if (autocapitalize === 'words') return /(^|\s)$/.test(textBefore);
  return autocapitalize === 'sentences' && /(^|[.!?]\s+)$/.test(textBefore);
}

const REFERENCES: Record<string, string> = {
  amp: '&',
  lt: '<',
  gt: '>',
  nbsp: '\u00A0',
  lrm: '\u200E',
  rlm: '\u200F',
};

/** The words of a subtitle without its tags; positions and colours are the broadcaster's taste. */
export function plainSubtitle(text: string): string {
  return text
    .replace(/<[^<>]*>/g, '')
    .replace(/\{\\[^{}]*\}/g, '')
    .replace(/&(\w+);/g, (reference, name) => REFERENCES[name] ?? reference)
    .trim();
}

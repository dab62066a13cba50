const LANGUAGE_NAMES = new Map([
  ['ar', 'Arabic'],
  ['ara', 'Arabic'],
  ['chi', 'Chinese'],
  ['chn', 'Chinese'],
  ['de', 'Deutsch'],
  ['deu', 'Deutsch'],
  ['ger', 'Deutsch'],
  ['nl', 'Nederlands'],
  ['dut', 'Nederlands'],
  ['en', 'English'],
  ['eng', 'English'],
  ['es', 'Spanish'],
  ['spa', 'Spanish'],
  ['fr', 'French'],
  ['fra', 'French'],
  ['fre', 'French'],
  ['it', 'Italiano'],
  ['ita', 'Italiano'],
  ['ja', 'Japanese'],
  ['jpn', 'Japanese'],
  ['ko', 'Korean'],
  ['kor', 'Korean'],
  ['pt', 'Portuguese'],
  ['por', 'Portuguese'],
  ['ru', 'Russian'],
  ['rus', 'Russian'],
  ['und', 'Unknown'],
]);

/** Names that players make of their own numbers. */
const ID_LIKE_LABELS = [
  /^\d+$/,
  /^(track|id)\s*\d+$/i,
  /^mpv:(audio|sub|subtitle|text):\d+$/i,
  /^(audio|text|subtitle):\d+:\d+$/i,
];

export const readText = (value: unknown): string | undefined =>
  (typeof value === 'string' && value.trim()) || undefined;

export function languageDisplayName(language: string | undefined): string | undefined {
  const code = language?.split(/[-_]/)[0]?.toLowerCase();
  return code ? (LANGUAGE_NAMES.get(code) ?? language?.toUpperCase()) : undefined;
}

export function isIdLikeLabel(label: string, ids: readonly unknown[]): boolean {
  const isItsId = ids.some((id) => `${id ?? ''}`.trim().toLowerCase() === label.toLowerCase());
  return isItsId || ID_LIKE_LABELS.some((pattern) => pattern.test(label));
}

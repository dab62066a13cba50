const formats = new Map<string, Intl.NumberFormat>();

/** As the language writes it: 30,155 or 30.155, 6.7 or 6,7. Decimals that are asked for are shown also where they are 0. */
export function formatNumber(value: number, language: string, decimals?: number): string {
  const key = `${language} ${decimals}`;
  const format =
    formats.get(key) ??
    new Intl.NumberFormat(language, {
      minimumFractionDigits: decimals,
      maximumFractionDigits: decimals,
      // "auto" writes -0 for what was rounded.
      signDisplay: 'negative',
    });
  // Making one takes longer than drawing a whole row.
  formats.set(key, format);
  return format.format(value);
}

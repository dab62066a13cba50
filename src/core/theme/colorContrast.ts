import { readableForeground } from './colors';

/** What small text needs against its ground. */
export const MIN_READABLE_CONTRAST_RATIO = 4.5;

/** Reads "#RGB" and "#RRGGBB" with or without the sign; nothing for other forms. */
function readChannels(color: string): [red: number, green: number, blue: number] | undefined {
  const digits = color.trim().replace(/^#/, '');
  const hex = digits.length === 3 ? digits.replace(/./g, '$&$&') : digits;
  if (!/^[\da-f]{6}$/i.test(hex)) return undefined;
  const value = Number.parseInt(hex, 16);
  return [value >> 16, (value >> 8) & 255, value & 255];
}

function linearize(channel: number): number {
  const share = channel / 255;
  return share <= 0.03928 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4;
}

export function relativeLuminance(color: string): number | undefined {
  const channels = readChannels(color);
  if (!channels) return undefined;
  const [red, green, blue] = channels.map(linearize) as typeof channels;
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

/** From 1 to 21; 0 when a colour cannot be read. */
export function getContrastRatio(first: string, second: string): number {
  const a = relativeLuminance(first);
  const b = relativeLuminance(second);
  if (a === undefined || b === undefined) return 0;
  return (Math.max(a, b) + 0.05) / (Math.min(a, b) + 0.05);
}

export function getReadableTextColor(
  background: string,
  light: string = readableForeground.light,
  dark: string = readableForeground.dark,
): string {
  return getContrastRatio(light, background) >= getContrastRatio(dark, background) ? light : dark;
}

export function withAlpha(color: string, alpha: number): string {
  const channels = readChannels(color);
  return channels ? `rgba(${channels.join(',')},${Math.min(1, Math.max(0, alpha))})` : color;
}

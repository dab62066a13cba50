import { expect, test } from 'vitest';
import { getContrastRatio, getReadableTextColor, relativeLuminance, withAlpha } from './colorContrast';
import { colors } from './colors';

test('text takes the colour that stands out more', () => {
  const grounds = [colors.accent, colors.accentDeep, ' #fff', '777777', 'rgba(0,0,0,0.5)'];
  expect(grounds.map((ground) => getReadableTextColor(ground))).toEqual([
    '#0B0B10',
    '#FFFFFF',
    '#0B0B10',
    '#FFFFFF',
    '#FFFFFF',
  ]);
});

test('contrast is that of WCAG', () => {
  expect(getContrastRatio('#FFFFFF', '#000000')).toBe(21);
  expect(getContrastRatio(colors.accent, '#0B0B10')).toBeCloseTo(5.62, 2);
  expect(getContrastRatio(colors.accent, 'transparent')).toBe(0);
  expect(relativeLuminance('#12345')).toBeUndefined();
});

test('a colour becomes translucent when it can be read', () => {
  expect([
    withAlpha('#E85D1C', 0.2),
    withAlpha('abc', 2),
    withAlpha('#000', -1),
    withAlpha(' red', 0.5),
  ]).toEqual(['rgba(232,93,28,0.2)', 'rgba(170,187,204,1)', 'rgba(0,0,0,0)', ' red']);
});

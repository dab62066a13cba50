import { expect, test } from 'vitest';
import { normalizeProviderLibrarySearchText } from './normalizeProviderLibrarySearchText';

test.each([
  ['  Straße  \tCafé ', 'strasse cafe'],
  ['GROẞ', 'gross'],
  ['News at  Ten', 'news at ten'],
  ['ΚΑΛΗΜΈΡΑ', 'καλημερα'],
  ['ΟΔΥΣΣΕΥΣ', 'οδυσσευσ'],
  ['Sœurs', 'soeurs'],
  ['Kızılcık Şerbeti', 'kizilcik serbeti'],
  ['İSTANBUL', 'istanbul'],
  ['MIŁOŚĆ', 'milosc'],
  ['Đorđe, Ærø', 'dorde, aero'],
  ['الحَيَاةُ', 'الحياة'],
  [42, '42'],
  [undefined, ''],
])('%j is searched as %j', (value, key) => {
  expect(normalizeProviderLibrarySearchText(value)).toBe(key);
});

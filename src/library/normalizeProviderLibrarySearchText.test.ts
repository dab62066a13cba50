import { expect, test } from 'vitest';
import { normalizeProviderLibrarySearchText } from './normalizeProviderLibrarySearchText';

test.each([
  ['  Straße  \tCafé ', 'strasse cafe'],
  ['GROẞ', 'gross'],
  ['News at  Ten', 'news at ten'],
  ['ΚΑΛΗΜΈΡΑ', 'καλημερα'],
  ['ΟΔΥΣΣΕΥΣ', 'οδυσσευσ'],
  [42, '42'],
  [undefined, ''],
])('%j is searched as %j', (value, key) => {
  expect(normalizeProviderLibrarySearchText(value)).toBe(key);
});

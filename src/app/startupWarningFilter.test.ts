import { expect, test, vi } from 'vitest';
import { initializeStartupWarningFilters } from './startupWarningFilter';

test('warnings are printed once and redacted, the notice of the toolkit not at all', () => {
  const printed = vi.spyOn(console, 'warn').mockReturnValue();
  initializeStartupWarningFilters();
  initializeStartupWarningFilters();
  const notice = 'InteractionManager has been deprecated and will be removed';
  console.warn(notice);
  console.warn('Kept:', notice);
  console.warn(new Error(notice));
  console.warn('GET http://alice:s3cret@tv.example/?token=1');
  expect(printed.mock.calls).toEqual([
    ['Kept:', notice],
    [expect.objectContaining({ message: notice })],
    ['GET http://***/?token=***'],
  ]);
});

import { expect, onTestFinished, test, vi } from 'vitest';
import { SelectReservation } from './SelectReservation';

test('OK counts once for each press, also on a device whose clock was put back', () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  vi.advanceTimersByTime(1000);
  const selects = new SelectReservation();
  expect([selects.accept(), selects.accept()]).toEqual([true, false]);
  vi.setSystemTime(Date.now() - 3_600_000);
  vi.advanceTimersByTime(220);
  expect(selects.accept()).toBe(true);
});

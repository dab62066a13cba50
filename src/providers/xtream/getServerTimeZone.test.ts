import { expect, test } from 'vitest';
import { getServerTimeZone } from './getServerTimeZone';

const now = Date.UTC(2025, 6, 3, 20, 45) / 1000;

test.each([
  [{ timezone: 'Europe/London' }, 'Europe/London'],
  [{ timezone: 'Somewhere', time_now: '2025-07-04 02:14:59', timestamp_now: now }, 330],
  [{ time_now: '2025-07-03 16:45:01', timestamp_now: String(now) }, -240],
  [{ timezone: '', time_now: '2025-07-03 20:45:00', timestamp_now: now }, 0],
  [{ timezone: 'Somewhere', time_now: 'soon', timestamp_now: now }, undefined],
  [{ timezone: 'Somewhere', time_now: '2025-07-03 20:45:00', timestamp_now: 0 }, undefined],
  [undefined, undefined],
])('the clock of a server that says %j', (serverInfo, expected) => {
  expect(getServerTimeZone({ user_info: {}, server_info: serverInfo })).toBe(expected);
});

/*
 * Pins which rule wins when a code fits several, such as rain with thunder, and that unmatched
 * codes stay "unknown".
 */
import { expect, test } from 'vitest';
import { weatherCondition } from './weatherCondition';

test.each([
  ['heavyrainshowersandthunder_day', 'thunder'],
  ['lightsleetshowers_night', 'snow'],
  ['lightrain', 'rain'],
  ['fair_polartwilight', 'clear'],
  ['partlycloudy_day', 'cloudy'],
  ['fog', 'fog'],
  ['unknown', 'unknown'],
])('%s is %s', (code, condition) => expect(weatherCondition(code)).toBe(condition));

import { afterEach, expect, test } from 'vitest';
import { getProviderRequestHeaders } from './fetchProviderUrl';
import { getProviderUserAgent, setProviderUserAgent } from './providerUserAgent';

afterEach(() => {
  setProviderUserAgent('');
});

test.each([
  ['', 'RedizevOdeziz/1.0', 'RedizevOdeziz/1.0'],
  [' Set top\r\n\t box/2 ', 'Set top box/2', 'Set top box/2'],
  ['Τηλεόραση', 'Τηλεόραση', 'RedizevOdeziz/1.0'],
  ['Fernseher für Ω/1', 'Fernseher für Ω/1', 'Fernseher für /1'],
])('the User-Agent "%s" is kept as "%s" and sent as "%s"', (typed, kept, sent) => {
  expect(setProviderUserAgent(typed)).toBe(kept);
  expect(getProviderUserAgent()).toBe(kept);
  expect(getProviderRequestHeaders({ headers: { Accept: '*/*' } })).toEqual({
    Accept: '*/*',
    'User-Agent': sent,
  });
  // Guide requests name the User-Agent themselves.
  expect(getProviderRequestHeaders({ headers: { 'User-Agent': kept } })).toEqual({ 'User-Agent': sent });
});

test('a User-Agent of the caller stays, however it is spelled', () => {
  expect(getProviderRequestHeaders({ headers: [['user-agent', 'Box/1']] })).toEqual({
    'user-agent': 'Box/1',
  });
});

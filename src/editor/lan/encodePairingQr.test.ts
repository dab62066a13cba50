import { expect, test } from 'vitest';
import { encodePairingQr } from './encodePairingQr';

test.each([
  ['http://192.168.1.20:8080/', null],
  ['http://172.16.0.1:1/', null],
  ['http://172.31.255.255:1/', null],
  ['http://172.32.0.1:1/', 'A private local HTTP URL is required'],
  ['http://127.0.0.1:1/', 'A private local HTTP URL is required'],
  ['https://192.168.1.20:8080/', 'A private local HTTP URL is required'],
  ['http://me@192.168.1.20:8080/', 'A private local HTTP URL is required'],
  ['http://tv.local:8080/', 'A private local HTTP URL is required'],
  [`http://10.0.0.1/${'a'.repeat(241)}`, 'QR URL must be ASCII and at most 256 bytes'],
  ['http://10.0.0.1/ü', 'QR URL must be ASCII and at most 256 bytes'],
  ['10.0.0.1', 'Invalid local URL'],
])('%s: %s', (address, failure) => {
  if (failure) return expect(() => encodePairingQr(address)).toThrow(failure);
  const grid = encodePairingQr(address);
  expect(grid.every((row) => row.length === grid.length)).toBe(true);
  // Four light modules around the corner mark, which is seven dark ones wide.
  expect(grid.slice(0, 4).flat()).not.toContain(true);
  expect(grid[4]?.slice(0, 12)).toEqual([...Array(4).fill(false), ...Array(7).fill(true), false]);
});

test('the longest address still fits', () => {
  const address = `http://10.0.0.1/${'a'.repeat(240)}`;
  expect(address).toHaveLength(256);
  expect(encodePairingQr(address)).toHaveLength(65 + 8);
});

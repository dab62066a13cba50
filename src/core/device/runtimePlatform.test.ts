import { expect, test } from 'vitest';
import { deriveRuntimePlatformInfo, gridColumnsFor } from './adaptiveValues';
import * as flags from './runtimePlatform';

test('the flags of an Android TV', () => {
  expect({ ...flags }).toMatchObject({
    isTV: true,
    isAndroidTV: true,
    isAndroid: true,
    isMobile: false,
    isAppleTV: false,
    isIOS: false,
    isIOSAppOnMac: false,
    platformOS: 'android',
  });
  expect([flags.resolveSurfaceIsTV('tv'), flags.resolveSurfaceIsTV()]).toEqual([true, true]);
});

test.each([
  [
    { os: 'android', isTVFlag: false },
    { isTV: false, isMobile: true, isAndroidTV: false, isAndroid: true },
  ],
  [
    { os: 'android', isTVFlag: true },
    { isTV: true, isMobile: false, isAndroidTV: true, isAppleTV: false },
  ],
  [
    { os: 'tvos', isTVFlag: true },
    { isTV: true, isAppleTV: true, isAndroidTV: false, isIOS: false },
  ],
  [
    { os: 'ios', isTVFlag: false },
    { isTV: false, isMobile: true, isAppleTV: false, isIOS: true },
  ],
])('a device that reports %o', (device, expected) => {
  expect(deriveRuntimePlatformInfo({ ...device, width: 0, height: 0 })).toMatchObject(expected);
});

test('a grid is three wide on a TV and on a window that is wider than high', () => {
  const windows = [
    { isTV: false, width: 800, height: 600 },
    { isTV: false, width: 600, height: 800 },
    { isTV: true, width: 600, height: 800 },
  ];
  expect(windows.map(gridColumnsFor)).toEqual([3, 2, 3]);
});

/*
 * Checks which live addresses get an HLS form for AirPlay, and when a request for
 * picture-in-picture on Android counts as started. The second test feeds results of the player kit
 * through a small fake.
 */
import { expect, test } from 'vitest';
import { buildVLPlayerKitPictureInPictureBlockedResult } from '../surface/playerKitCalls';
import { deriveVLPlayerKitAirPlayExternalUrl } from './deriveVLPlayerKitAirPlayExternalUrl';
import { requestAndroidPictureInPicture } from './requestAndroidPictureInPicture';

// Case does not matter for the path and the ending, which come out in lower case; host and account
// stay as given. A query, an additional path part or another folder than live yields nothing.
test.each([
  [' HTTP://tv.example:8080/Live/Ann/pw/7.TS ', 'HTTP://tv.example:8080/live/Ann/pw/7.m3u8'],
  ['http://tv.example/live/ann/pw/7.ts?a=1', undefined],
  ['http://tv.example/live/ann/pw/x/7.ts', undefined],
  ['http://tv.example/movie/ann/pw/7.ts', undefined],
  ['', undefined],
  [null, undefined],
])('%s is %s for AirPlay', (url, address) => {
  expect(deriveVLPlayerKitAirPlayExternalUrl(url)).toBe(address);
});

test('picture-in-picture counts only when it started', async () => {
  const blocked = buildVLPlayerKitPictureInPictureBlockedResult('vlplayerkit-pip-platform-unsupported');
  const started = { ...blocked, pictureInPictureState: 'active', pictureInPictureFailureReason: undefined };
  const request = (result: typeof started | typeof blocked, player: 'native' | 'vlplayer' = 'vlplayer') =>
    requestAndroidPictureInPicture(
      {
        enterPictureInPictureAsync: async () => true,
        startDirectPictureInPicturePreview: async () => result,
      },
      player,
    );
  expect(await request(started)).toBe(true);
  expect(await request(blocked)).toBe(false);
  // A failure reason outweighs the active state.
  expect(await request({ ...started, failureReason: 'busy' })).toBe(false);
  // The native player has its own call, which answers true here, so the blocked result of the kit
  // plays no part.
  expect(await request(blocked, 'native')).toBe(true);
  expect(await requestAndroidPictureInPicture(null, 'native')).toBe(false);
});

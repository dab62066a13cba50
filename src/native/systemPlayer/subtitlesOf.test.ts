/*
 * Checks which subtitle tracks are offered with and without a converter on the device.
 */
import { expect, test, vi } from 'vitest';
import { deviceFacts } from '../deviceFacts';
import type { RelayedMedia } from '../mediaRelay';
import { subtitlesOf } from './subtitlesOf';

test.each([
  [true, [1, 2]],
  [false, []],
])('with a converter (%s), subtitles are offered that it can read', (mpvAvailable, offered) => {
  vi.spyOn(deviceFacts, 'viewConstants').mockReturnValue({ mpvAvailable });
  // The index serves as track number, so the expected `[1, 2]` leaves out teletext, number 0.
  const subtitleTracks = ['dvb_teletext', 'dvb_subtitle', 'subrip'].map((codec, number) => ({
    number,
    codec,
  }));
  expect(subtitlesOf({ subtitleTracks } as RelayedMedia).map(({ number }) => number)).toEqual(offered);
});

/*
 * Runs the AirPlay and the small window rules on the same facts, one table row per case. A row
 * names only what differs from the plain MP4 above the table, followed by the two expected
 * answers, so the places where the rules disagree stand side by side.
 */
import { expect, test } from 'vitest';
import { type AirPlayFacts, resolveIOSAirPlayStrategy } from './resolveIOSAirPlayStrategy';
import {
  type PictureInPictureFacts,
  resolveIOSPictureInPictureStrategy,
} from './resolveIOSPictureInPictureStrategy';

/** An MP4 on an iPhone, played by the player kit; both ways out are open. */
const MP4: AirPlayFacts & PictureInPictureFacts = {
  platformOS: 'ios',
  isTV: false,
  effectivePlayer: 'vlplayer',
  streamKind: 'mp4',
  container: 'mp4',
  videoCodec: 'h264',
  audioCodecs: ['aac'],
  drm: 'unknown',
  directAVPlayerUrl: 'http://tv.example/1.mp4',
  canPrepareHls: true,
};

// Three differences matter most. HDR in an MP4 stops AirPlay but not the small window. "clear" and
// " NONE " count as protection for AirPlay, which compares the text as written, while the small
// window tidies it first and accepts both. With aac and ac3, AirPlay needs preparation where the
// small window plays directly.
test.each<[change: Partial<typeof MP4>, airPlay: string, pictureInPicture: string]>([
  [{}, 'vlplayer-direct', 'direct-avplayer'],
  [{ platformOS: 'android' }, 'unavailable', 'unavailable'],
  [{ isTV: true }, 'unavailable', 'unavailable'],
  [{ effectivePlayer: 'native' }, 'prepared-hls', 'unavailable'],
  [{ streamKind: 'hls', container: 'hls', hdrFormat: 'hdr10' }, 'vlplayer-direct', 'direct-avplayer'],
  [{ hdrFormat: 'hdr10' }, 'unavailable', 'direct-avplayer'],
  [{ hdrFormat: 'sdr' }, 'vlplayer-direct', 'direct-avplayer'],
  [{ audioCodecs: ['aac', 'ac3'] }, 'prepared-hls', 'direct-avplayer'],
  [{ audioCodecs: ['aac', 'ac3'], canPrepareHls: false }, 'unavailable', 'direct-avplayer'],
  [{ audioCodecs: [] }, 'prepared-hls', 'prepared-hls'],
  [{ audioCodecs: undefined, canPrepareHls: false }, 'unavailable', 'unavailable'],
  [{ videoCodec: ' HEVC ' }, 'prepared-hls', 'direct-avplayer'],
  [{ videoCodec: 'AUDIO-ONLY' }, 'prepared-hls', 'unavailable'],
  [{ drm: 'clear' }, 'unavailable', 'direct-avplayer'],
  [{ drm: ' NONE ' }, 'unavailable', 'direct-avplayer'],
  [{ drm: 'widevine' }, 'unavailable', 'unavailable'],
  [{ directAVPlayerUrl: '' }, 'vlplayer-direct', 'prepared-hls'],
  [
    { streamKind: 'ts', container: 'mpeg-ts', vlPlayerExternalUrl: 'http://tv.example/live/a/b/1.m3u8' },
    'vlplayer-direct',
    'prepared-hls',
  ],
])('%j: AirPlay %s, small window %s', (change, airPlay, pictureInPicture) => {
  // A key that is present with undefined still overwrites, so that row really tests a stream
  // without audio facts.
  const facts = { ...MP4, ...change };
  expect(resolveIOSAirPlayStrategy(facts)).toBe(airPlay);
  expect(resolveIOSPictureInPictureStrategy(facts)).toBe(pictureInPicture);
});

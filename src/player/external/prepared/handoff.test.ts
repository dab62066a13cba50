/*
 * Checks the path from a playing session to the options for the device, and the rules used along
 * the way. The first tests build snapshots with and without kit values, and a third feeds such a
 * snapshot into the option builder. The remaining ones call the rules for identity, restore
 * position and timeline directly with small tables of values.
 */
import { expect, test } from 'vitest';
import type { PlaybackTrack } from '../../tracks/PlaybackTrackGroups';
import { createPictureInPictureHandoffSnapshot } from './createPictureInPictureHandoffSnapshot';
import { preparationOptions } from './preparationOptions';
import {
  classifyPreparedPictureInPictureIdentityChange,
  resolvePictureInPictureRestorePosition,
  resolvePreparedPictureInPictureTimeline,
  resolvePreparedSubtitleStrategy,
} from './preparedPictureInPictureRules';

/**
 * The negative position shows the clamp to 0. The text track has a codec and a label but no title
 * and no source index, so its null results can be told from the audio track's values.
 */
const SESSION = {
  logicalSessionRevision: 1,
  streamId: 'film',
  sourceUrl: 'http://tv.example/film.mkv',
  fallbackPositionMs: -200,
  fallbackDurationMs: 500,
  paused: false,
  isLive: false,
  subtitleDelayMs: 300,
  selectedAudioTrackStableKey: null,
  selectedTextTrackStableKey: 'vlplayer:text:1',
  selectedAudioTrack: { label: 'English', sourceStreamIndex: 1 } as PlaybackTrack,
  selectedTextTrack: { label: 'Deutsch', codec: 'subrip' } as PlaybackTrack,
  vlState: null,
};

test('without a word of the kit the session tells what is shown', () => {
  // `toMatchObject` looks at the listed fields alone, so further snapshot fields do not break the
  // test.
  expect(createPictureInPictureHandoffSnapshot(SESSION)).toMatchObject({
    positionMs: 0,
    durationMs: 500,
    playbackRate: 1,
    selectedAudioSourceIndex: 1,
    selectedTextSourceIndex: null,
    externalSubtitleUrls: [],
    subtitleTextColor: null,
    selectedSecondaryTextTrackStableKey: null,
    subtitleDelayMs: 300,
  });
});

test('the kit knows better, where it says something sensible', () => {
  // Nearly each value tries one rule: -1 is refused as a position, 0 is a real delay that beats
  // the session's 300, and the blank `stableKey` and the index -1 make way for their second
  // spellings. The text id '3' must still find the track with the number 3.
  const vlState = {
    positionMs: -1,
    durationMs: 0,
    playbackState: 'paused',
    subtitleDelayMs: 0,
    videoZoom: 1.5,
    externalSubtitleUrls: ['http://tv.example/1.srt', ' ', 7],
    selectedSecondaryTextTrackId: '3',
    textTracks: [
      null,
      { id: 3, stableKey: ' ', 'stable-key': 'second', sourceStreamIndex: -1, 'ff-index': 2 },
    ],
  };
  // The duration ends up undefined although the session offers 500, because the kit's 0 is taken
  // first and then means unknown.
  expect(
    createPictureInPictureHandoffSnapshot({ ...SESSION, fallbackPositionMs: 40, vlState }),
  ).toMatchObject({
    positionMs: 40,
    durationMs: undefined,
    paused: true,
    subtitleDelayMs: 0,
    zoom: 1.5,
    externalSubtitleUrls: ['http://tv.example/1.srt'],
    selectedSecondaryTextTrackStableKey: 'second',
    selectedSecondaryTextSourceIndex: 2,
  });
});

test('delayed subtitles need a prepared stream, and the device is told of them', () => {
  const snapshot = createPictureInPictureHandoffSnapshot(SESSION);
  // The delay of 300 with a chosen subrip track turns the direct strategy into the prepared one.
  // The audio title falls back to the label 'English'; the text title has no such fallback and
  // stays null.
  expect(preparationOptions(snapshot, 'direct-avplayer', null, 'film:1')).toMatchObject({
    purpose: 'picture-in-picture',
    strategy: 'prepared-hls',
    targetUrl: SESSION.sourceUrl,
    startPositionMs: 0,
    preferFullTimeline: true,
    selectedAudioTitle: 'English',
    selectedTextTitle: null,
    selectedTextCodec: 'subrip',
    subtitleDelayMs: 300,
  });
  // Fixes the direct strategy, the one that the rule may change, so that just delay, selection and
  // codec vary.
  const strategy = (delay: number, isSelected: boolean, codec?: string) =>
    resolvePreparedSubtitleStrategy('direct-avplayer', delay, isSelected, codec);
  // Capitals and spaces around the codec must not hide a supported format.
  expect(strategy(300, true, ' WebVTT ')).toBe('prepared-hls');
  // No delay and no selection each end the rule early; 'pgs' gets as far as the capability check
  // and is turned down there.
  expect([strategy(0, true), strategy(300, false), strategy(300, true, 'pgs')]).toEqual(
    Array(3).fill('direct-avplayer'),
  );
});

test('another stream, address or player is told apart', () => {
  const film = { logicalStreamId: 'film', sourceUrlRevision: 'a', logicalSessionRevision: 1 };
  // Lays the changed fields over the same film, so an empty object means no change.
  const change = (next: object) => classifyPreparedPictureInPictureIdentityChange(film, { ...film, ...next });
  expect(change({})).toBe('none');
  expect(change({ playerSessionGeneration: 1 })).toBe('player-session-generation');
  // When several fields differ, the wider change is reported: stream or session first, then
  // address, then player.
  expect(change({ playerSessionGeneration: 1, sourceUrlRevision: 'b' })).toBe('source-url-revision');
  expect(change({ logicalSessionRevision: 2, sourceUrlRevision: 'b' })).toBe('logical-stream');
});

// A start of 600 plus 350 played gives 950. If either part is unusable, the snapshot's position of
// 40 is taken instead of half a sum.
test.each([
  [false, 600, 350, 950],
  [false, 600, -1, 40],
  [false, undefined, 350, 40],
  [true, 600, 350, null],
])('the app goes on (live: %s) after %s and %s at %s', (isLive, start, relative, position) => {
  expect(resolvePictureInPictureRestorePosition(isLive, start, relative, 40)).toBe(position);
});

// A film starts at its position, with -5 raised to 0. A live stream starts at 0 whatever its
// position.
test.each([
  [false, 40, 40, true],
  [false, -5, 0, true],
  [true, 40, 0, false],
])(
  'the device prepares (live: %s) from %s on: %s, with everything to seek in: %s',
  (isLive, positionMs, start, isWhole) => {
    expect(resolvePreparedPictureInPictureTimeline({ isLive, positionMs })).toEqual({
      startPositionMs: start,
      preferFullTimeline: isWhole,
    });
  },
);

import { expect, test } from 'vitest';
import { mergeTrackReport, type SurfaceTrackReport } from './mergeTrackReport';
import { normalizePlaybackTracks } from './normalizePlaybackTracks';
import { EMPTY_PLAYBACK_TRACKS, serializePlaybackTrackGroups } from './PlaybackTrackGroups';
import { resolveTrackSelection, type TrackChoice } from './resolveTrackSelection';

test.each<[report: unknown, label: string, key: string]>([
  [{ id: 2, language: 'eng', title: 'Commentary' }, 'Commentary', 'vlplayer:audio:eng:2'],
  [{ id: 7, name: 'Track 3', language: 'deu', codec: 'ac3' }, 'Deutsch (ac3)', 'vlplayer:audio:deu:7'],
  [{ id: 'Main', name: ' main ', lang: 'pt_BR' }, 'Portuguese', 'vlplayer:audio:pt_BR:Main'],
  [{ id: 7, name: 'mpv:audio:7', label: 'audio:1:2', language: 'xx-YY' }, 'XX-YY', 'vlplayer:audio:xx-YY:7'],
  [{ id: 7, name: '1', codec: 'aac' }, 'aac', 'vlplayer:audio:und:7'],
  [{ id: '' }, 'Audio 1', 'vlplayer:audio:und:0'],
  [null, 'Audio 1', 'vlplayer:audio:und:0'],
])('%o is called %s', (report, label, stableKey) => {
  expect(normalizePlaybackTracks('vlplayer', 'audio', [report])).toMatchObject([
    { label, stableKey, id: stableKey },
  ]);
});

const KIT_TRACKS: SurfaceTrackReport = {
  audioTracks: [
    { id: 1, language: 'eng' },
    { id: 2, language: 'deu', selected: true },
  ],
  textTracks: [{ id: 3, language: 'eng', selected: true }, { id: 'text' }],
};
const kitTracks = mergeTrackReport('vlplayer', EMPTY_PLAYBACK_TRACKS, KIT_TRACKS);
const selectedOf = (report: SurfaceTrackReport) => {
  const groups = mergeTrackReport('vlplayer', kitTracks, report);
  return [groups.audioTracks, groups.textTracks].map((tracks) =>
    tracks.filter(({ selected }) => selected).map(({ nativeId }) => nativeId),
  );
};

test('what the player says it plays counts over the marks of its tracks', () => {
  expect(selectedOf(KIT_TRACKS)).toEqual([[2], [3]]);
  expect(selectedOf({ ...KIT_TRACKS, selectedAudioTrackId: '1', selectedTextTrackId: null })).toEqual([
    [1],
    [],
  ]);
  expect(selectedOf({ ...KIT_TRACKS, selectedAudioTrackId: null })).toEqual([[2], [3]]);
});

test('a report of one list leaves the other as it is', () => {
  expect(selectedOf({ textTracks: [] })).toEqual([[2], []]);
  expect(selectedOf({ audioTracks: [] })).toEqual([[], [3]]);
});

test.each<[TrackChoice, audioTrackId: number | undefined, textTrackId: number | null | undefined]>([
  [{}, 2, null],
  [{ selectedAudioTrackStableKey: 'vlplayer:audio:eng:1' }, 1, null],
  [{ selectedAudioTrackStableKey: 'native:audio:eng:1' }, 2, null],
  [{ selectedTextTrackStableKey: 'vlplayer:text:eng:3' }, 2, 3],
  [{ selectedTextTrackStableKey: 'vlplayer:text:und:text' }, 2, undefined],
  [{ selectedTextTrackStableKey: 'native:text:eng:3' }, 2, null],
  [{ selectedAudioTrackId: '1', selectedTextTrackId: 3 }, 1, 3],
  [{ selectedAudioTrackId: null, selectedTextTrackId: null }, undefined, null],
  [{ selectedTextTrackStableKey: null, selectedTextTrackId: 3 }, 2, null],
])('the choice %o plays %s and %s', (choice, audioTrackId, textTrackId) => {
  expect(resolveTrackSelection(kitTracks, choice)).toEqual({ audioTrackId, textTrackId });
});

test('two groups are compared by everything that people see of them', () => {
  expect(serializePlaybackTrackGroups(EMPTY_PLAYBACK_TRACKS)).toBe(':::');
  const [audio] = normalizePlaybackTracks('native', 'audio', [
    { index: '1', language: 'fr', title: 'VF', codec: 'aac', ffIndex: 4, default: 1, selected: true },
  ]);
  const groups = { audioTracks: [audio!, audio!], textTracks: [], selectionSource: 'native-fullscreen' };
  const track = 'audio:native:audio:fr:1:VF:fr:aac:VF:4:1:1';
  expect(serializePlaybackTrackGroups(groups)).toBe(`native-fullscreen:${track}|${track}::`);
});

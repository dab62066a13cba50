import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { afterEach, expect, test } from 'vitest';
import { androidTv } from '../../../tests/androidTv';
import type { PlayerType } from '../../core/playerBackend/playerBackendTable';
import { installNativeModules } from '../../native/nativeModules';
import { normalizePlaybackTracks } from '../tracks/normalizePlaybackTracks';
import type { PlaybackTrack } from '../tracks/PlaybackTrackGroups';

installNativeModules({ deviceFacts: androidTv() });
await import('../../core/i18n/translationService');
const { usePlayerTrackPanel } = await import('./usePlayerTrackPanel');

let panel: ReturnType<typeof usePlayerTrackPanel>;

function Session({ streamId, canSeek = true }: { streamId: string; canSeek?: boolean }) {
  panel = usePlayerTrackPanel({
    streamId,
    playerEngineOptions: [],
    canSwitchPlayerEngine: false,
    canChangePlaybackRate: canSeek,
    canAdjustTimingOffsets: true,
    canSelectChapters: canSeek,
    onActivity() {},
  });
  return null;
}

const root = createRoot(document.createElement('div'));
const show = (streamId: string, canSeek?: boolean) =>
  flushSync(() => root.render(<Session canSeek={canSeek} streamId={streamId} />));
const choose = (act: () => void) => flushSync(act);
afterEach(() => flushSync(() => root.render(null)));

function track(kind: 'audio' | 'text', name: string, part: Partial<PlaybackTrack> = {}): PlaybackTrack {
  const stableKey = `native:${kind}:${name}`;
  return { id: stableKey, stableKey, kind, label: name, dispositionDefault: false, selected: false, ...part };
}
const ENGLISH = track('audio', 'English', { language: 'en', selected: true });
const COMMENTARY = track('audio', 'Commentary', { label: ' english', language: 'EN' });
const GERMAN = track('audio', 'German');
const SUBTITLES = track('text', 'German', { selected: true });
const TRACKS = { audioTracks: [ENGLISH, COMMENTARY, GERMAN], textTracks: [SUBTITLES] };
const optionTexts = () =>
  panel.trackPanelOptions.map(
    ({ label, secondaryLabel, selected }) =>
      `${selected ? '✓ ' : ''}${[label, secondaryLabel].filter(Boolean).join(' | ')}`,
  );

test('tracks that look alike get numbers, and subtitles are off until somebody wants them', () => {
  show('film');
  choose(() => panel.handleTracksChange(TRACKS));
  choose(() => panel.toggleTrackPanel('audio'));
  expect(optionTexts()).toEqual(['✓ English | en · #1', ' english | EN · #2', 'German']);
  choose(() => panel.toggleTrackPanel('text'));
  expect(optionTexts()).toEqual(['✓ Subtitles off', 'German']);
  expect(panel.selectedTextStableKey).toBeNull();
  choose(() => panel.handleTrackSelection(SUBTITLES, 'text'));
  expect([panel.trackPanelMode, panel.subtitleQuickLabel]).toEqual([null, 'German']);
});

test('a stream that people come back to has their tracks again, and the usual speed', () => {
  show('one');
  choose(() => panel.handleTracksChange(TRACKS));
  choose(() => panel.handleTrackSelection(GERMAN, 'audio'));
  choose(() => panel.handleTrackSelection(SUBTITLES, 'text'));
  choose(() => panel.handlePlaybackRateSelection(1.5));
  expect(panel.playbackRate).toBe(1.5);
  show('two');
  choose(() => panel.handleTracksChange(TRACKS));
  expect([panel.selectedAudioStableKey, panel.selectedTextStableKey]).toEqual([ENGLISH.stableKey, null]);
  show('one');
  expect([panel.playbackRate, panel.availableTracks.audioTracks.length]).toEqual([1, 0]);
  choose(() => panel.handleTracksChange(TRACKS));
  expect([panel.selectedAudioStableKey, panel.selectedTextStableKey]).toEqual([
    GERMAN.stableKey,
    SUBTITLES.stableKey,
  ]);
  choose(() => panel.handleTracksChange({ ...TRACKS, selectionSource: 'native-fullscreen' }));
  expect(panel.selectedAudioStableKey).toBe(ENGLISH.stableKey);
});

test('another player on the same stream goes on with the same tracks, whatever it calls them', () => {
  function report(player: PlayerType, sounds: string, texts: string) {
    const list = (kind: 'audio' | 'text', names: string) =>
      normalizePlaybackTracks(
        player,
        kind,
        names.split(', ').map((name, place) => {
          const [language, id] = name.split(' ');
          return { language, id, selected: kind === 'audio' && place === 0 };
        }),
      );
    const groups = { audioTracks: list('audio', sounds), textTracks: list('text', texts) };
    choose(() => panel.resetTrackState());
    choose(() => panel.handleTracksChange(groups));
    return groups;
  }
  const playOnNative = () => report('native', 'en 0, de 1, de 2', 'deu 0, deu 1');
  // It counts the teletext, too, which neither of them shows.
  const playOnKit = () => report('vlplayer', 'eng 0, ger 1, ger 2', 'deu 1, deu 2');
  const chosen = () => [panel.selectedAudioStableKey, panel.selectedTextStableKey];

  show('broadcast');
  const onNative = playOnNative();
  choose(() => panel.handleTrackSelection(onNative.audioTracks[2]!, 'audio'));
  choose(() => panel.handleTrackSelection(onNative.textTracks[1]!, 'text'));
  const onKit = playOnKit();
  expect(chosen()).toEqual(['vlplayer:audio:ger:2', 'vlplayer:text:deu:2']);
  choose(() => panel.handleTrackSelection(onKit.audioTracks[1]!, 'audio'));
  playOnNative();
  expect(chosen()).toEqual(['native:audio:de:1', 'native:text:deu:1']);
  choose(() => panel.handleTrackSelection(null, 'text'));
  playOnKit();
  expect(chosen()).toEqual(['vlplayer:audio:ger:1', null]);
});

test('offsets go in steps up to five seconds, with the panel open', () => {
  show('live', false);
  choose(() => panel.toggleTrackPanel('timing'));
  expect(panel.trackPanelOptions).toHaveLength(3);
  for (let step = 0; step < 51; step += 1) choose(() => panel.handleTimingOffsetSelection('audio-later'));
  choose(() => panel.handleTimingOffsetSelection('subtitle-later'));
  choose(() => panel.handleTimingOffsetSelection('toString'));
  expect(optionTexts()[0]).toBe('Audio earlier (−100 ms) | +5000 ms');
  expect([panel.trackPanelMode, panel.subtitleDelayMs]).toEqual(['timing', 0]);
});

test('a panel closes when there is nothing left to choose', () => {
  show('film');
  choose(() => panel.handleChaptersChange({ chapterCount: 12, currentChapter: 12 }));
  expect([panel.chapterCount, panel.currentChapter]).toEqual([12, -1]);
  choose(() => panel.toggleTrackPanel('chapters'));
  expect(panel.trackPanelMode).toBe('chapters');
  choose(() => panel.handleChaptersChange({ chapterCount: 2 ** 31, currentChapter: 0 }));
  expect([panel.trackPanelMode, panel.chapterCount]).toEqual([null, 0]);
  choose(() => panel.toggleTrackPanel('rate'));
  expect(optionTexts()[3]).toBe('✓ 1×');
  show('film', false);
  expect(panel.trackPanelMode).toBeNull();
});

import type { TFunction } from 'i18next';
import type { TrackPanelMode, TrackPanelOption } from '../../../src/player/overlays/TrackPanel';

export const CHAPTERS = { count: 28, current: 11 };

const RATES = [0.25, 0.5, 0.75, 1, 1.25, 1.5, 1.75, 2, 3, 4];
const TIMINGS = ['audio-earlier', 'audio-later', 'audio-reset', 'subtitle-earlier'] as const;
const tracks = [
  'English',
  'Deutsch',
  'Français (audiodescription pour aveugles et malvoyants)',
  'Ελληνικά',
].map(
  (label, index): TrackPanelOption => ({
    id: index,
    label,
    secondaryLabel: ['en', 'de', 'fr · #2', 'el'][index],
    selected: index === 1,
  }),
);

export const trackOptions = (t: TFunction): Record<TrackPanelMode, TrackPanelOption[]> => ({
  audio: tracks,
  text: [{ id: null, label: t('playerSubtitlesOff'), selected: false }, ...tracks],
  player: [
    { id: 'native', label: t('settings.playerType.exoNative'), selected: true },
    { id: 'vlplayer', label: t('settings.playerType.vlplayer'), selected: false },
  ],
  rate: RATES.map((id) => ({ id, label: `${id}×`, selected: id === 1.25 })),
  timing: TIMINGS.map((id) => ({
    id,
    label: t(`playerTiming.${id}`),
    secondaryLabel: '+200 ms',
    selected: false,
  })),
  chapters: [],
});

import { expect, test } from 'vitest';
import { createTVRemoteNavigationSession } from '../../tv/focus/normalizeTVRemoteNavigationEvent';
import { handlePlayerRemoteEvent, type PlayerUnderRemote } from './handlePlayerRemoteEvent';

const film: PlayerUnderRemote = {
  isReady: true,
  hasFailed: false,
  isLivePlayback: false,
  canSeek: true,
  currentStreamIsChannel: false,
  channelWindowAvailable: true,
  categoryWindowAvailable: true,
  playbackSurfaceActive: true,
  isHeldElsewhere: false,
  showOverlay: false,
  overlayFocusActive: false,
  trackPanelOpen: false,
  liveDrawerOpen: false,
  seekBarFocused: false,
  hasPendingSeek: false,
};
const channel = { ...film, isLivePlayback: true, canSeek: false, currentStreamIsChannel: true };
const shown = { showOverlay: true };
const focused = { showOverlay: true, overlayFocusActive: true };

/** What one key makes the player do. */
function press(eventType: string, player: PlayerUnderRemote): string {
  const done: string[] = [];
  const note =
    <Value>(name: string) =>
    (value?: Value) => {
      done.push(value === undefined ? name : `${name} ${value}`);
      return true;
    };
  const isKeyUp = ['select', 'playPause', 'previous'].includes(eventType);
  handlePlayerRemoteEvent(
    { eventType, eventKeyAction: isKeyUp ? 1 : 0, repeatCount: 0 },
    createTVRemoteNavigationSession(),
    player,
    {
      cancelOnRemoteAction() {},
      acceptSelect: () => true,
      noteActivity: note('stays'),
      showOverlayWithActivity: note('overlay'),
      openChannelDrawer: note('channels'),
      openCategoryDrawer: note('categories'),
      closeLiveDrawer: note('close'),
      commitPendingSeek: note('commit'),
      queueSeekDelta: note<number>('seek'),
      requestZap: note<string>('zap'),
      togglePause: note('pause'),
    },
  );
  return done.join(', ');
}

const KEYS = ['left', 'right', 'up', 'down', 'pageUp', 'channelDown', 'select', 'playPause', 'previous'];
const STAYS = ['stays', 'stays', 'stays', 'stays'];

test.each<[string, PlayerUnderRemote, string[]]>([
  [
    'a channel',
    channel,
    [
      'channels',
      'categories',
      'zap zapUp',
      'zap zapDown',
      'zap zapUp',
      'zap zapDown',
      'overlay',
      'pause, overlay',
      'zap previousChannel',
    ],
  ],
  [
    'a channel under its focused overlay',
    { ...channel, ...focused },
    [...STAYS, 'zap zapUp', 'zap zapDown', 'stays', 'pause, overlay', ''],
  ],
  [
    'a channel without neighbours',
    { ...channel, channelWindowAvailable: false, categoryWindowAvailable: false },
    [
      '',
      '',
      'zap zapUp',
      'zap zapDown',
      'zap zapUp',
      'zap zapDown',
      'overlay',
      'pause, overlay',
      'zap previousChannel',
    ],
  ],
  [
    'a film',
    film,
    [
      'seek -10000',
      'seek 10000',
      'overlay',
      'overlay',
      'overlay',
      'zap zapDown',
      'overlay',
      'pause, overlay',
      'zap previousChannel',
    ],
  ],
  [
    'a film under an overlay without focus',
    { ...film, ...shown },
    ['seek -10000', 'seek 10000', 'overlay', 'overlay', '', '', 'overlay', 'pause, overlay', ''],
  ],
  [
    'a film under its focused overlay',
    { ...film, ...focused },
    [...STAYS, '', '', 'stays', 'pause, overlay', ''],
  ],
  [
    'a film whose new place waits',
    { ...film, ...focused, hasPendingSeek: true },
    ['', '', '', '', '', '', 'commit, overlay', 'commit, overlay', ''],
  ],
  ['an open drawer', { ...channel, liveDrawerOpen: true }, ['close', ...Array(8).fill('')]],
  ['a player that arrives or leaves', { ...film, isReady: false }, Array(9).fill('')],
  ['a film that failed', { ...film, hasFailed: true }, Array(9).fill('')],
])('the keys on %s', (_name, player, expected) => {
  expect(KEYS.map((key) => press(key, player))).toEqual(expected);
});

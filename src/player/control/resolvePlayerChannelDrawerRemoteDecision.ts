import type { TVRemoteNavigationAction } from '../../tv/focus/tvRemoteEventTypes';

export type DrawerRemoteDecision = 'close' | 'consume' | 'openChannels' | 'openCategories' | 'ignore';

export interface DrawerSituation {
  action: TVRemoteNavigationAction;
  isLivePlayback: boolean;
  playbackSurfaceActive: boolean;
  currentStreamIsChannel: boolean;
  channelWindowAvailable: boolean;
  categoryWindowAvailable: boolean;
  drawerOpen: boolean;
  /** The overlay, a panel, the seek bar or another screen has the say. */
  isTaken: boolean;
}

/** Left leads to the channels beside the picture, right to the categories. */
export function resolvePlayerChannelDrawerRemoteDecision(situation: DrawerSituation): DrawerRemoteDecision {
  const { action } = situation;
  // Its rows take focus and presses by themselves.
  if (situation.drawerOpen) return action === 'left' ? 'close' : 'consume';
  const mayOpen =
    situation.isLivePlayback &&
    situation.playbackSurfaceActive &&
    situation.currentStreamIsChannel &&
    !situation.isTaken;
  if (!mayOpen) return 'ignore';
  if (action === 'left' && situation.channelWindowAvailable) return 'openChannels';
  if (action === 'right' && situation.categoryWindowAvailable) return 'openCategories';
  return 'ignore';
}

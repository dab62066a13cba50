import { type RefObject, useCallback, useContext, useRef } from 'react';
import type { EpgProgram } from '../../../library/epgTypes';
import { useIPTVGuide } from '../../../state';
import { useMiniPlayerFocusTarget } from '../../../state/playback/miniPlayerFocusTarget';
import { rememberTvFocusedEpg } from '../../../tv/focus/rememberTvFocus';
import { getTvFocusMemory } from '../../../tv/focus/TvFocusMemory';
import { useNewest } from '../../../tv/useNewest';
import { type TvElement, tagOf, useRemoteEvents } from '../../../ui/ui';
import type { LiveChannel } from '../LiveChannelList';
import { type LiveRowHost, LiveRowHostContext } from '../LiveChannelRow';
import { useGuide } from './guideContext';

/**
 * Left and right lead through the programmes of the row that has the focus, and at its ends out of the guide. Gives what
 * the rows tell of their focus.
 */
export function useRemoteInRows(
  channels: readonly LiveChannel[],
  programsOf: (channel: LiveChannel) => readonly EpgProgram[],
  firstButton: RefObject<TvElement | null>,
) {
  const { view } = useGuide();
  const host = useContext(LiveRowHostContext) as LiveRowHost;
  const { hasCatchup } = useIPTVGuide();
  const miniPlayer = useMiniPlayerFocusTarget();
  /** Null while something else has the focus, such as the sidebar: the keys there are not the guide's. */
  const focusedId = useRef<string | null>(null);
  const focusedRow = useNewest(() => {
    const channel = channels.find(({ id }) => id === focusedId.current);
    return channel && { channel, programs: programsOf(channel) };
  });

  useRemoteEvents(({ eventType, eventKeyAction, focusedTag }) => {
    if (eventType !== 'left' && eventType !== 'right') return;
    const isLeftPress = eventType === 'left' && eventKeyAction === 0;
    // The short way: in a row with recordings left leads through days first.
    if (isLeftPress && focusedTag === tagOf(firstButton.current)) host.openCategories();
    const row = focusedRow.current();
    if (!row) return;
    if (eventType === 'right') {
      // The small player lies there. A held key goes on through the hours.
      const leadsOut = miniPlayer && eventKeyAction === 0 && view.isAtRightEdge(row.programs);
      if (leadsOut) miniPlayer.requestTVFocus?.();
      else view.moveRight(row.programs);
      return;
    }
    const hasMoved = view.moveLeft(row.programs, hasCatchup(row.channel));
    // A held key stops at the channel.
    if (!hasMoved && isLeftPress) host.openCategories();
  });
  return useCallback(
    (channelId: string, hasFocus: boolean) => {
      if (hasFocus) {
        focusedId.current = channelId;
        view.enterRow();
        rememberTvFocusedEpg(getTvFocusMemory(), channelId);
      } else if (focusedId.current === channelId) {
        view.leaveRow(focusedRow.current()?.programs ?? []);
        focusedId.current = null;
      }
    },
    [view],
  );
}

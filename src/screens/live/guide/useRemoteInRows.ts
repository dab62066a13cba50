import { useCallback, useContext, useRef } from 'react';
import type { EpgProgram } from '../../../library/epgTypes';
import { useIPTVGuide } from '../../../state';
import { useMiniPlayerFocusTarget } from '../../../state/playback/miniPlayerFocusTarget';
import { rememberTvFocusedEpg } from '../../../tv/focusMemory/rememberTvFocus';
import { getTvFocusMemory } from '../../../tv/focusMemory/TvFocusMemory';
import { useRemoteEvents } from '../../../ui/ui';
import type { LiveChannel } from '../LiveChannelList';
import { type LiveRowHost, LiveRowHostContext } from '../LiveChannelRow';
import { getLiveProgramFocusId } from './getLiveProgramFocusId';
import { useGuide } from './guideContext';

/**
 * Left and right lead through the programmes of the row that has the focus, and at its ends out of the guide. Gives what
 * the rows tell of their focus.
 */
export function useRemoteInRows(
  channels: readonly LiveChannel[],
  programsOf: (channel: LiveChannel) => readonly EpgProgram[],
) {
  const { view } = useGuide();
  const host = useContext(LiveRowHostContext) as LiveRowHost;
  const { hasCatchup } = useIPTVGuide();
  const miniPlayer = useMiniPlayerFocusTarget();
  /** Null while something else has the focus, such as the sidebar: the keys there are not the guide's. */
  const focusedId = useRef<string | null>(null);
  useRemoteEvents(({ eventType, eventKeyAction }) => {
    const channel = channels.find(({ id }) => id === focusedId.current);
    if (!channel || eventKeyAction === 1) return;
    const programs = programsOf(channel);
    if (eventType === 'right') {
      // The small player lies there. A held key goes on through the hours.
      if (miniPlayer && eventKeyAction === 0 && view.isAtRightEdge(programs)) miniPlayer.requestTVFocus?.();
      else view.moveRight(programs);
    } else if (eventType === 'left' && !view.moveLeft(programs, hasCatchup(channel))) {
      // A held key stops at the channel.
      if (eventKeyAction === 0) host.openCategories();
    }
    const program = view.programAtCursor(programs);
    rememberTvFocusedEpg(getTvFocusMemory(), channel.id, program && getLiveProgramFocusId(program));
  });
  return useCallback(
    (channelId: string, hasFocus: boolean) => {
      if (hasFocus) {
        focusedId.current = channelId;
        rememberTvFocusedEpg(getTvFocusMemory(), channelId);
        host.markFocused(channelId);
      } else if (focusedId.current === channelId) focusedId.current = null;
    },
    [host],
  );
}

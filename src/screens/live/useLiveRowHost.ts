/*
 * Turns presses on channel rows and guide programmes into playback, menus and focus. The handlers
 * are built once for each focus object and read channels, place and services from newest at the
 * moment of the press, so rows can keep one host while the data behind it changes. Rows pass ids,
 * and the channel is looked up when it is needed.
 */
import { useMemo } from 'react';
import { isTV } from '../../core/device/runtimePlatform';
import type { PlayerRouteParams } from '../../core/routeParams';
import { navigateToPlayer, useIPTVGuide, useIPTVParental, useIPTVPlayback } from '../../state';
import { useNewest } from '../../tv/useNewest';
import { useNavigation } from '../../ui/ui';
import type { LiveChannel } from './LiveChannelList';
import type { LiveRowHost } from './LiveChannelRow';
import type { LiveFocus } from './LiveFocus';
import { type LivePlace, playGuideProgram, playLiveChannel } from './playLiveChannel';

interface LiveRowHostOptions {
  channels: readonly LiveChannel[];
  place: LivePlace;
  focus: LiveFocus;
  setFocusedChannelId(channelId: string): void;
  askForPin(channelId: string): void;
  openCategories(): void;
  openLiveChannelActions(channel: LiveChannel): void;
}

/** What a press on a row of the list or of the guide does. */
export function useLiveRowHost({ focus, ...options }: LiveRowHostOptions): LiveRowHost {
  const { isChannelLocked } = useIPTVParental();
  const { playStream } = useIPTVPlayback();
  const { getCatchupUrl } = useIPTVGuide();
  const navigation = useNavigation();
  // isSelectSuppressed stays a function so that the flag is read at the press and not at the
  // drawing.
  const newest = useNewest({
    ...options,
    services: {
      // Under a finger nothing arrives twice.
      isSelectSuppressed: () => isTV && focus.isSelectSuppressed,
      isChannelLocked,
      playStream,
      getCatchupUrl,
      openPlayer: (params: PlayerRouteParams) => navigateToPlayer(navigation, params),
      askForPin: options.askForPin,
    },
  });
  // Only focus is a dependency. With the options added, rows would get a new host whenever one of
  // them changed.
  return useMemo(() => {
    // An id that has left the list finds nothing, and the press then plays nothing and opens no
    // menu.
    const channelOf = (id: string) => newest.current.channels.find((channel) => channel.id === id);
    return {
      getRefCallback: focus.list.getItemRef,
      onChannelPress(id) {
        const { place, services, setFocusedChannelId } = newest.current;
        // Under a finger nothing has the focus.
        if (!isTV) setFocusedChannelId(id);
        const channel = channelOf(id);
        if (channel) playLiveChannel(channel, place, services);
      },
      onProgramPress(id, program) {
        const { place, services } = newest.current;
        const channel = channelOf(id);
        if (channel) playGuideProgram(channel, program, place, services);
      },
      // Wrapped, so that the newest openCategories runs and not the one from the drawing that
      // built the host.
      openCategories: () => newest.current.openCategories(),
      onChannelLongPress(id) {
        const channel = channelOf(id);
        if (channel) newest.current.openLiveChannelActions(channel);
      },
    };
  }, [focus]);
}

import { rememberTvPlayerEntry } from '../../browse/playerReturn';
import { isTV } from '../../core/device/runtimePlatform';
import type { PlayerRouteParams } from '../../core/routeParams';
import type { LibraryChannel } from '../../library/libraryTypes';
import { channelToPlaybackStream } from '../../library/playback/channelToPlaybackStream';
import type { PlaybackStream } from '../../library/playback/PlaybackStream';

export interface LivePlaybackServices {
  isChannelLocked(channelId: string): boolean;
  /** True: it has taken the request. */
  playStream(stream: PlaybackStream): boolean;
  openPlayer(params: PlayerRouteParams): unknown;
  askForPin(channelId: string): void;
}

export interface LivePlace {
  categoryTitle: string | undefined;
  returnTab: 'channels' | 'epg';
}

/** A locked channel asks for the PIN; the press after that plays it. */
export function playLiveChannel(
  channel: LibraryChannel,
  { categoryTitle, returnTab }: LivePlace,
  services: LivePlaybackServices,
): void {
  const { id } = channel;
  if (services.isChannelLocked(id)) {
    services.askForPin(id);
    return;
  }
  if (isTV) rememberTvPlayerEntry({ categoryId: categoryTitle, channelId: id });
  if (!services.playStream(channelToPlaybackStream(channel))) return;
  services.openPlayer({
    focusChannelId: id,
    returnGroupId: categoryTitle,
    returnScreen: 'Home',
    returnTab,
  });
}

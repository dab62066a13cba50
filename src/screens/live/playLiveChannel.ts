import { rememberTvPlayerEntry } from '../../browse/playerReturn';
import { isTV } from '../../core/device/runtimePlatform';
import type { PlayerRouteParams } from '../../core/routeParams';
import {
  isProgramCatchupAvailable,
  resolveEpgProgramPressAction,
} from '../../library/catchup/catchupSupport';
import type { EpgProgram } from '../../library/epgTypes';
import type { LibraryChannel } from '../../library/libraryTypes';
import { buildCatchupPlaybackStream } from '../../library/playback/buildCatchupPlaybackStream';
import { channelToPlaybackStream } from '../../library/playback/channelToPlaybackStream';
import type { PlaybackStream } from '../../library/playback/PlaybackStream';
import { clock } from '../../native/clock';

export interface LivePlaybackServices {
  /** The press that led to the list may arrive once more in it. */
  isSelectSuppressed(): boolean;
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
  place: LivePlace,
  services: LivePlaybackServices,
): void {
  if (!services.isSelectSuppressed()) play(channel, channelToPlaybackStream(channel), place, services);
}

/** What has been is played from the provider's archive, everything else live. */
export function playGuideProgram(
  channel: LibraryChannel,
  program: EpgProgram,
  place: LivePlace,
  services: LivePlaybackServices & {
    getCatchupUrl(channel: LibraryChannel, start: number, end: number): string | null;
  },
): void {
  const { start, end } = program;
  const nowMs = clock.now();
  const action = resolveEpgProgramPressAction({
    nowMs,
    programStartMs: start,
    programEndMs: end,
    isCatchupAvailable: isProgramCatchupAvailable(channel, start, end),
  });
  const catchupUrl = action === 'playCatchup' ? services.getCatchupUrl(channel, start, end) : null;
  if (catchupUrl) {
    // Direction keys alone lead to what has been, never the press that led to the guide.
    play(channel, buildCatchupPlaybackStream({ channel, program, catchupUrl, nowMs }), place, services);
  } else playLiveChannel(channel, place, services);
}

function play(
  { id }: LibraryChannel,
  stream: PlaybackStream,
  { categoryTitle, returnTab }: LivePlace,
  services: LivePlaybackServices,
): void {
  if (services.isChannelLocked(id)) {
    services.askForPin(id);
    return;
  }
  if (isTV) rememberTvPlayerEntry({ categoryId: categoryTitle, channelId: id });
  if (!services.playStream(stream)) return;
  services.openPlayer({
    focusChannelId: id,
    returnGroupId: categoryTitle,
    returnScreen: 'Home',
    returnTab,
  });
}

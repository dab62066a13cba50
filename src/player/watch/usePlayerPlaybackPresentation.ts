import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { EpgWindowLoader } from '../../browse/epgWindow/EpgWindowLoader';
import { useGuideOfShown } from '../../browse/epgWindow/useGuideOfShown';
import { useNoGuideText } from '../../browse/useNoGuideText';
import { useSettings } from '../../core/settings/SettingsProvider';
import { getEpgProgramsForChannel } from '../../library/epgLookup/epgLookupKeys';
import type { EpgProgram } from '../../library/epgTypes';
import type { LibraryChannel } from '../../library/libraryTypes';
import type { CatchupPlayback, PlaybackStream } from '../../library/playback/PlaybackStream';
import type { Scoped } from '../../library/scoping/scopeProviderLibraryItem';
import { useIPTVEpgLibrary, useIPTVGuide } from '../../state';
import { formatVideoTechnicalMetadata } from '../media/formatVideoTechnicalMetadata';
import type { VideoMetadata } from '../media/VideoMetadata';
import { usePlayerWallClock } from '../overlays/usePlayerWallClock';
import { derivePlayerProgramPresentation } from './derivePlayerProgramPresentation';
import { resolvePlayerPlaybackTitle } from './playbackTexts';

export interface PlaybackPresentationInput {
  canSeek: boolean;
  currentChannel: Scoped<LibraryChannel> | null;
  currentStream: PlaybackStream | null;
  routeTitle: string | undefined;
  videoMetadata: VideoMetadata | null;
}

const DAY_MS = 86_400_000;
const NO_PROGRAMS: readonly EpgProgram[] = [];

/** What the player says of that which plays, apart from its position. */
export function usePlayerPlaybackPresentation(input: PlaybackPresentationInput) {
  const { canSeek, currentChannel, currentStream, routeTitle, videoMetadata } = input;
  const { t } = useTranslation();
  const { showPlaybackTechnicalInfo } = useSettings();
  const { epg } = useIPTVEpgLibrary();
  const noGuideText = useNoGuideText(currentChannel?.id);
  const catchup = currentStream?.catchup ?? null;
  const recorded = useProgramsAfter(catchup, currentChannel);
  const askForGuide = useGuideOfShown();
  useEffect(() => askForGuide(currentChannel ? [currentChannel] : []), [askForGuide, currentChannel]);
  const now = usePlayerWallClock();
  const known = currentChannel ? getEpgProgramsForChannel(epg, currentChannel) : NO_PROGRAMS;
  const programme = derivePlayerProgramPresentation(catchup ? recorded : known, catchup, now);
  const kind = t(catchup ? 'player.catchup' : canSeek ? 'vod' : 'live');
  return {
    ...programme,
    noGuideText,
    metadataItems: [...(showPlaybackTechnicalInfo ? formatVideoTechnicalMetadata(videoMetadata) : []), kind],
    playbackTitle: resolvePlayerPlaybackTitle({
      routeTitle,
      streamName: currentStream?.name,
      currentProgramTitle: programme.currentProgram?.title,
      currentChannelName: currentChannel?.name,
      fallbackTitle: t('nowPlaying'),
    }),
  };
}

/** The guide in memory holds the present alone; a recording wants what came after it. */
function useProgramsAfter(
  catchup: CatchupPlayback | null,
  channel: Scoped<LibraryChannel> | null,
): readonly EpgProgram[] {
  const { loadEpgWindowForChannels } = useIPTVGuide();
  const { epg } = useIPTVEpgLibrary();
  const [programs, setPrograms] = useState(NO_PROGRAMS);
  // biome-ignore lint/correctness/useExhaustiveDependencies: they belong to one recording
  useEffect(() => setPrograms(NO_PROGRAMS), [catchup, channel]);
  // With the present, the guide may have read the rest, too.
  useEffect(() => {
    if (!catchup || !channel) return;
    // An archive may be on its way for longer than a question waits for it.
    const loader = new EpgWindowLoader();
    const stop = loader.loaded.subscribe(() =>
      setPrograms(getEpgProgramsForChannel(loader.loaded.get().records, channel)),
    );
    loader.show({
      channels: [channel],
      channelSignature: channel.libraryKey,
      window: { startMs: catchup.startMs, endMs: catchup.endMs + DAY_MS },
      revision: epg,
      load: loadEpgWindowForChannels,
    });
    return () => {
      stop();
      loader.close();
    };
  }, [catchup, channel, epg, loadEpgWindowForChannels]);
  return programs;
}

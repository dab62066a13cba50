import { createRoot } from 'react-dom/client';
import type { PlaybackStream } from '../../../src/library/playback/PlaybackStream';
import { connectToHost } from '../../../src/native/host/connectToHost';
import { installNativeModules } from '../../../src/native/nativeModules';
import type { VideoPlayerProps } from '../../../src/player/surface/VideoPlayerProps';
import type { IPTVPlaybackValue } from '../../../src/state/contexts/contextValues';

const connection = await connectToHost(new WebSocket(`ws://${location.host}/`));
if (!connection) throw new Error('The host does not answer');
installNativeModules(connection.modules);
const { SettingsProvider } = await import('../../../src/core/settings/SettingsProvider');
const { IPTVPlaybackContext } = await import('../../../src/state/contexts/iptvContexts');
const { VideoPlayer } = await import('../../../src/player/surface/VideoPlayer');

const root = createRoot(document.body);
const tell = (name: string) => (report: unknown) => {
  stage.told[name] = report ?? true;
};
const listeners: VideoPlayerProps = {
  onVideoLoad: tell('metadata'),
  onTracksChange: tell('tracks'),
  onProgress: tell('progress'),
  onPlaybackError: tell('error'),
  onChaptersChange: tell('chapters'),
  onFirstFrame: () => tell('first frame')(true),
};

/** The player with nothing around it, in the hands of a test. */
const stage = {
  shown: null as PlaybackStream | null,
  /** What the player told of the stream, by the names of its reports; the last one of each. */
  told: {} as Record<string, unknown>,
  show(currentStream: PlaybackStream | null, props: VideoPlayerProps = {}): void {
    if (currentStream?.id !== stage.shown?.id) stage.told = {};
    stage.shown = currentStream;
    root.render(
      <SettingsProvider>
        <IPTVPlaybackContext value={{ currentStream } as IPTVPlaybackValue}>
          <VideoPlayer {...listeners} {...props} />
        </IPTVPlaybackContext>
      </SettingsProvider>,
    );
  },
};
export type PlayerStage = typeof stage;
Object.assign(window, { stage });

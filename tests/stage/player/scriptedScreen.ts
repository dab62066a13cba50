import { type ComponentProps, useMemo } from 'react';
import type { SystemPlayer, VideoSource } from '../../../src/native/systemPlayer';
import type { SystemVideoView } from '../../../src/ui/ui';
import { ScriptedSystemPlayer } from '../ScriptedSystemPlayer';

/** The player that is on screen. It plays what a test lets it play. */
export const screen: { player?: ScriptedSystemPlayer; showFirstFrame?: () => void } = {};

/** For `vi.mock('…/ui/ui')`. */
export const withScriptedPlayers = (ui: object) => ({
  ...ui,
  useSystemPlayer: (source: VideoSource, setUp: (player: SystemPlayer) => void) =>
    useMemo(() => {
      const player = new ScriptedSystemPlayer(source);
      setUp(player);
      screen.player = player;
      return player;
    }, [source, setUp]),
  SystemVideoView({ onFirstFrame }: ComponentProps<typeof SystemVideoView>) {
    screen.showFirstFrame = onFirstFrame;
    return null;
  },
});

import { useEffect, useMemo } from 'react';
import { thisComputer } from '../../native/media/Computer';
import type { SystemPlayer, VideoSource } from '../../native/systemPlayer';
import { PageSystemPlayer } from '../../native/systemPlayer/PageSystemPlayer';

/** The player of a source. Another source brings another player, which is set up again. */
export function useSystemPlayer(source: VideoSource, setUp: (player: SystemPlayer) => void): SystemPlayer {
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new way to set up is for the next player
  const player = useMemo(() => {
    const created = new PageSystemPlayer(thisComputer);
    setUp(created);
    return created;
  }, [source]);
  useEffect(() => {
    void player.replaceSource(source);
    return () => void player.replaceSource(null);
  }, [player, source]);
  return player;
}

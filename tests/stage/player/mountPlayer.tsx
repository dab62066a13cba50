import { useEffect, useMemo, useState } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { createPublishedValue, type PublishedValue } from '../../../src/core/publishedValue';
import { usePublished } from '../../../src/core/usePublished';
import { PlayerSessionHost } from '../../../src/player/session/PlayerSessionHost';
import { PlayerSessionProvider } from '../../../src/player/session/PlayerSessionProvider';
import { PlayerSessionRoute } from '../../../src/player/session/PlayerSessionRoute';
import type {
  IPTVCollectionsValue,
  IPTVGuideValue,
  IPTVLibraryAccessValue,
  IPTVProfilesValue,
} from '../../../src/state/contexts/contextValues';
import {
  IPTVCollectionsContext,
  IPTVGuideContext,
  IPTVLibraryAccessContext,
  IPTVParentalContext,
  IPTVPlaybackContext,
} from '../../../src/state/contexts/iptvContexts';
import { PlaybackController, type ResolveStream } from '../../../src/state/playback/PlaybackController';
import { NavigationStack } from '../../../src/ui/ui';
import { ShellStage } from '../ShellStage';

const routes = [
  { name: 'Home', component: () => null },
  { name: 'Player', component: PlayerSessionRoute },
  { name: 'MediaInfo', component: () => null },
];

interface PlayerSurroundings {
  /** Streams play at the address that they have, unless told otherwise. */
  resolveStream?: ResolveStream;
  renewPlaylist?: IPTVProfilesValue['renewPlaylist'];
  collections?: Partial<IPTVCollectionsValue>;
  guide?: Partial<IPTVGuideValue>;
  access?: Partial<IPTVLibraryAccessValue>;
}

const FORGETFUL: Partial<IPTVCollectionsValue> = {
  addRecentlyWatched: async () => {},
  updatePlaybackPosition: async () => {},
};
const NOTHING: Partial<IPTVLibraryAccessValue> = {
  getChannelById: async () => null,
  getMovieById: async () => null,
  queryLiveChannels: async () => [],
  queryMovies: async () => [],
  listCategories: async () => [],
};

interface HouseProps extends PlayerSurroundings {
  playback: PlaybackController;
  catalogRevision: PublishedValue<number>;
}

function House({ playback, ...values }: HouseProps) {
  const [, setTurn] = useState(0);
  useEffect(() => playback.published.subscribe(() => setTurn((turn) => turn + 1)), [playback]);
  const catalogRevision = usePublished(values.catalogRevision);
  const access = useMemo(
    () => ({ ...NOTHING, ...values.access, catalogRevision }) as IPTVLibraryAccessValue,
    [values.access, catalogRevision],
  );
  const [guide] = useState({
    loadEpgWindowForChannels: async () => ({}),
    ...values.guide,
  } as Partial<IPTVGuideValue> as IPTVGuideValue);
  return (
    <ShellStage profiles={[]} renewPlaylist={values.renewPlaylist}>
      <IPTVCollectionsContext value={{ ...FORGETFUL, ...values.collections } as IPTVCollectionsValue}>
        <IPTVLibraryAccessContext value={access}>
          <IPTVGuideContext value={guide}>
            <IPTVPlaybackContext value={{ ...playback, ...playback.published.get() } as never}>
              <IPTVParentalContext value={{ isAdultUnlocked: true, lockedChannels: [] } as never}>
                <PlayerSessionProvider>
                  <NavigationStack routes={routes}>
                    <PlayerSessionHost />
                  </NavigationStack>
                </PlayerSessionProvider>
              </IPTVParentalContext>
            </IPTVPlaybackContext>
          </IPTVGuideContext>
        </IPTVLibraryAccessContext>
      </IPTVCollectionsContext>
    </ShellStage>
  );
}

/** The whole player, with the stack of screens that it lies above, and what it takes its streams from. */
export function mountPlayer({ resolveStream, ...surroundings }: PlayerSurroundings = {}) {
  const playback = new PlaybackController(resolveStream ?? (async (stream) => stream));
  const catalogRevision = createPublishedValue(0);
  const frame = document.body.appendChild(document.createElement('div'));
  frame.style.cssText = 'position: fixed; inset: 0; display: flex';
  flushSync(() => createRoot(frame).render(<House {...surroundings} {...{ playback, catalogRevision }} />));
  /** The library has been read anew. */
  const announceCatalogue = () => flushSync(() => catalogRevision.set(catalogRevision.get() + 1));
  return { playback, frame, announceCatalogue };
}

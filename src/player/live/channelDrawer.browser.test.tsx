import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { androidTv } from '../../../tests/androidTv';
import { installShellDevice } from '../../../tests/stage/installShellDevice';
import { liveLibrary } from '../../../tests/stage/player/liveLibrary';
import type { DrawerChannel } from './liveDrawerRules';

installShellDevice(androidTv());
const { IPTVLibraryAccessContext, IPTVProfilesContext } = await import('../../state/contexts/iptvContexts');
const { usePlayerChannelDrawerController } = await import('./usePlayerChannelDrawerController');

const NONE: readonly string[] = [];
const { channels, access } = liveLibrary({ News: 2, Sport: 600 });

let drawer: ReturnType<typeof usePlayerChannelDrawerController>;
/** The player with one of the channels, and its neighbours. */
function Player({ channel, active }: { channel: DrawerChannel; active: boolean }) {
  drawer = usePlayerChannelDrawerController({
    active,
    currentChannels: (active && channels[channel.categoryId ?? '']?.slice(0, 500)) || [],
    currentChannel: channel,
    currentCategoryTitle: null,
    playingId: channel.id,
    includeAdult: false,
    lockedChannels: NONE,
    onLiveChannelSelected: () => {},
    playStream: ({ id }) => {
      // Its neighbours have to be read before it counts as a channel.
      play(id, false);
      return true;
    },
    showChannelSwitchBriefly: () => {},
  });
  return null;
}
const root = createRoot(document.createElement('div'));
function play(id: string, active = true): void {
  const channel = Object.values(channels)
    .flat()
    .find((other) => other.id === id) as DrawerChannel;
  root.render(
    <IPTVProfilesContext value={{ libraryScope: null } as never}>
      <IPTVLibraryAccessContext value={access}>
        <Player active={active} channel={channel} />
      </IPTVLibraryAccessContext>
    </IPTVProfilesContext>,
  );
}
const look = () => {
  flushSync(() => drawer.openChannelDrawer());
  return [drawer.drawerChannels[0]?.id, drawer.currentDrawerChannelId];
};

test('the drawer goes on with the channel that plays, also after one from a category of many pages', async () => {
  flushSync(() => play('News 1'));
  await expect.poll(() => drawer.categoryGroups.length).toBe(2);
  flushSync(() => drawer.openCategoryDrawer());
  flushSync(() => drawer.handleDrawerCategorySelect(drawer.categoryGroups[1]!));
  await expect.poll(() => drawer.showChannelDrawer).toBe(true);
  flushSync(() => drawer.handleDrawerChannelSelect(drawer.drawerChannels[3]!));
  flushSync(() => play('Sport 4'));
  await expect.poll(() => drawer.drawerHasMore).toBe(true);
  expect(look()).toEqual(['Sport 1', 'Sport 4']);
  flushSync(() => play('Sport 5'));
  expect(look()).toEqual(['Sport 1', 'Sport 5']);

  drawer.loadMore();
  await expect.poll(() => drawer.drawerHasMore).toBe(false);
  flushSync(() => drawer.handleDrawerChannelSelect(drawer.drawerChannels[549]!));
  flushSync(() => play('Sport 550'));
  await expect.poll(() => drawer.drawerHasMore).toBe(true);
  expect(drawer.drawerChannels[549]?.id).toBe('Sport 550');

  flushSync(() => play('News 2'));
  expect(look()).toEqual(['News 1', 'News 2']);
});

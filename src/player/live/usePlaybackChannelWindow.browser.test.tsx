import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { androidTv } from '../../../tests/androidTv';
import { installShellDevice } from '../../../tests/stage/installShellDevice';
import { liveLibrary } from '../../../tests/stage/player/liveLibrary';
import type { PlaybackStream } from '../../library/playback/PlaybackStream';

installShellDevice(androidTv());
const { IPTVLibraryAccessContext, IPTVParentalContext } = await import('../../state/contexts/iptvContexts');
const { usePlaybackChannelWindow } = await import('./usePlaybackChannelWindow');

const { channels, access } = liveLibrary({ News: 3 });
let isAnswering = true;
let library = {
  ...(access as object),
  catalogRevision: 0,
  getChannelById: (wanted: string) =>
    new Promise((answer) => {
      if (isAnswering) answer(channels.News?.find(({ id }) => id === wanted));
    }),
};

let around: ReturnType<typeof usePlaybackChannelWindow>;
function Player({ id }: { id: string }) {
  around = usePlaybackChannelWindow({ id, type: 'live' } as PlaybackStream);
  return null;
}
const parental = { isAdultUnlocked: false, lockedChannels: [] };
const root = createRoot(document.createElement('div'));
const zapTo = (id: string) =>
  flushSync(() =>
    root.render(
      <IPTVParentalContext value={parental as never}>
        <IPTVLibraryAccessContext value={library as never}>
          <Player id={id} />
        </IPTVLibraryAccessContext>
      </IPTVParentalContext>,
    ),
  );
const look = () => [around.currentChannel?.name, around.currentChannelNumber];

test('a neighbour is named as soon as it plays, however long the library takes', async () => {
  zapTo('News 1');
  await expect.poll(look).toEqual(['News 1', 1]);
  isAnswering = false;
  zapTo('News 3');
  expect(look()).toEqual(['News 3', 3]);
  isAnswering = true;
});

test('after a night in front of one channel, the others have their new addresses', async () => {
  zapTo('News 1');
  await expect.poll(look).toEqual(['News 1', 1]);
  for (const channel of channels.News ?? []) channel.url = `http://tv/tonight/${channel.id}`;
  library = { ...library, catalogRevision: 1 };
  zapTo('News 1');
  await expect.poll(() => around.channels[1]?.url).toBe('http://tv/tonight/News 2');
});

test('a channel keeps its place among the others when the list gives all of them new ids while it plays', async () => {
  zapTo('News 2');
  await expect.poll(look).toEqual(['News 2', 2]);
  for (const channel of channels.News ?? []) channel.id = `moved ${channel.id}`;
  const { getChannelById } = library;
  library = { ...library, catalogRevision: 2, getChannelById: (id) => getChannelById(`moved ${id}`) };
  zapTo('News 2');
  await expect.poll(() => around.playingId).toBe('moved News 2');
  expect(look()).toEqual(['News 2', 2]);
});

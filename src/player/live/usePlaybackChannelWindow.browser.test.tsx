import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { androidTv } from '../../../tests/androidTv';
import { installShellDevice } from '../../../tests/stage/installShellDevice';
import { liveLibrary } from '../../../tests/stage/player/liveLibrary';
import type { PlaybackStream } from '../../library/playback/PlaybackStream';

installShellDevice(androidTv());
const { IPTVLibraryAccessContext } = await import('../../state/contexts/iptvContexts');
const { usePlaybackChannelWindow } = await import('./usePlaybackChannelWindow');

const { channels, access } = liveLibrary({ News: 3 });
let isAnswering = true;
const library = {
  ...(access as object),
  getChannelById: (wanted: string) =>
    new Promise((answer) => {
      if (isAnswering) answer(channels.News?.find(({ id }) => id === wanted));
    }),
} as never;

let shown: unknown[];
function Player({ id }: { id: string }) {
  const { currentChannel, currentChannelNumber } = usePlaybackChannelWindow({
    id,
    type: 'live',
  } as PlaybackStream);
  shown = [currentChannel?.name, currentChannelNumber];
  return null;
}
const root = createRoot(document.createElement('div'));
const zapTo = (id: string) =>
  flushSync(() =>
    root.render(
      <IPTVLibraryAccessContext value={library}>
        <Player id={id} />
      </IPTVLibraryAccessContext>,
    ),
  );

test('a neighbour is named as soon as it plays, however long the library takes', async () => {
  zapTo('News 1');
  await expect.poll(() => shown).toEqual(['News 1', 1]);
  isAnswering = false;
  zapTo('News 3');
  expect(shown).toEqual(['News 3', 3]);
});

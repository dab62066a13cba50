import { useEffect } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, onTestFinished, test, vi } from 'vitest';
import { androidTv } from '../../../tests/androidTv';
import { installShellDevice } from '../../../tests/stage/installShellDevice';
import type { LibraryChannel } from '../../library/libraryTypes';

installShellDevice(androidTv());
const { awaitGuides } = await import('../../epg/channels/awaitedGuides');
const { clock } = await import('../../native/clock');
const { ShellStage } = await import('../../../tests/stage/ShellStage');
const { IPTVGuideContext } = await import('../../state/contexts/iptvContexts');
const { useNoGuideText } = await import('../useNoGuideText');
const { useGuideOfShown } = await import('./useGuideOfShown');

function Row({ id }: { id: string }) {
  return <p>{useNoGuideText(id)}</p>;
}
function Rows({ channels }: { channels: readonly LibraryChannel[] }) {
  const ask = useGuideOfShown();
  useEffect(() => ask(channels), [ask, channels]);
  return channels.map(({ id }) => <Row key={id} id={id} />);
}

/** What has been answered is known until the page goes, also at another try of the test. */
let tries = 0;

test('only the rows whose portal is asked say that their guide loads, and that from the beginning', async () => {
  const playbackLocator = { source: 'stalker-api' };
  tries += 1;
  const [slow, silent] = [`portal:slow ${tries}`, `portal:silent ${tries}`];
  const channels = [
    { id: slow, playbackLocator },
    { id: silent, playbackLocator },
    { id: 'list:one' },
  ] as LibraryChannel[];
  let answer = () => {};
  const guide = {
    /** As the guide does it: after a second it gives what there is, while the portal is still asked. */
    async loadEpgWindowForChannels() {
      answer = awaitGuides([slow]);
      return {};
    },
  };
  const frame = document.body.appendChild(document.createElement('div'));
  onTestFinished(() => frame.remove());
  const show = () => {
    const root = createRoot(frame);
    flushSync(() =>
      root.render(
        <ShellStage profiles={[]}>
          <IPTVGuideContext value={guide as never}>
            <Rows channels={channels} />
          </IPTVGuideContext>
        </ShellStage>,
      ),
    );
    return () => root.unmount();
  };
  const texts = () => [...frame.querySelectorAll('p')].map(({ textContent }) => textContent);
  const [loads, none] = ['Loading EPG', 'No EPG data'];
  const leave = show();
  await expect.poll(texts).toEqual([loads, loads, none]);
  await expect.poll(texts).toEqual([loads, none, none]);
  answer();
  await expect.poll(texts).toEqual([none, none, none]);
  leave();

  const leaveAgain = show();
  await expect.poll(() => texts().length).toBe(3);
  expect(texts()[1], 'what has been answered does not flicker').toBe(none);
  leaveAgain();

  const { now } = clock;
  vi.spyOn(clock, 'now').mockImplementation(() => now() + 3_600_000);
  onTestFinished(() => void vi.restoreAllMocks());
  onTestFinished(show());
  // By then, the portal is asked anew.
  await expect.poll(texts).toEqual([loads, loads, none]);
});

import { useState } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, onTestFinished, test } from 'vitest';
import { page } from 'vitest/browser';
import { androidTv } from '../../../tests/androidTv';
import { installShellDevice } from '../../../tests/stage/installShellDevice';
import type { SearchHit } from './SearchHit';

installShellDevice(androidTv({ isTV: false, isAndroidTV: false, raw: {} }));
const { NavigationStack, useNavigation, useRoute } = await import('../../ui/ui');
const { ShellStage } = await import('../../../tests/stage/ShellStage');
const { useOpenHit } = await import('./useOpenHit');

const film = (name: string, profileId: string) =>
  ({
    id: name,
    name,
    resultKey: name,
    mediaType: 'movie',
    __profileId: profileId,
    __profileName: profileId,
    __isCurrentProfile: profileId === 'tv',
  }) as SearchHit;

let press = (_hit: SearchHit) => {};
let leaveTab = () => {};
let goBack = () => {};
function Home() {
  const [isActive, setActive] = useState(true);
  leaveTab = () => setActive(false);
  press = useOpenHit(isActive);
  return <p>Search</p>;
}
function MediaInfo() {
  const navigation = useNavigation();
  goBack = () => void navigation.goBack();
  return <p>{`Details of ${useRoute().params?.title}`}</p>;
}
const ROUTES = [
  { name: 'Home', component: Home },
  { name: 'MediaInfo', component: MediaInfo },
];
const details = (name: string) => page.getByText(`Details of ${name}`);

async function lookAtAnother(): Promise<void> {
  press(film('Ferry', 'tv'));
  await expect.element(details('Ferry')).toBeVisible();
  goBack();
  await expect.element(details('Ferry')).not.toBeInTheDocument();
}

test.each([
  { people: 'wait', act: () => {}, opened: 1 },
  { people: 'look at another title', act: lookAtAnother, opened: 0 },
  { people: 'go to another tab', act: () => leaveTab(), opened: 0 },
])(
  'a title whose provider is loaded first opens $opened times when people $people',
  async ({ act, opened }) => {
    let endLoad = () => {};
    const load = new Promise<{ refreshFailed: boolean }>((resolve) => {
      endLoad = () => resolve({ refreshFailed: false });
    });
    const root = createRoot(document.body.appendChild(document.createElement('div')));
    onTestFinished(() => root.unmount());
    root.render(
      <ShellStage
        loadProfile={() => load}
        profiles={['tv', 'cabin'].map((id) => ({ id, name: id, type: 'm3u' }))}
      >
        <NavigationStack routes={ROUTES} />
      </ShellStage>,
    );
    await expect.element(page.getByText('Search')).toBeVisible();
    press(film('Harbour', 'cabin'));
    await page.getByText('Switch & open').click();
    await act();
    endLoad();
    for (let frames = 0; frames < 3; frames += 1) await new Promise(requestAnimationFrame);
    expect(details('Harbour').elements()).toHaveLength(opened);
  },
);

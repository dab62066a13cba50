import { createRoot } from 'react-dom/client';
import { expect, onTestFinished, test } from 'vitest';
import { page } from 'vitest/browser';
import { androidTv } from '../../../tests/androidTv';
import { installShellDevice } from '../../../tests/stage/installShellDevice';
import type { RecentlyWatchedItem } from '../../library/collectionTypes';

installShellDevice(androidTv({ isTV: false, isAndroidTV: false, raw: {} }));
const { NavigationStack, rootNavigation } = await import('../../ui/ui');
const { ShellStage } = await import('../../../tests/stage/ShellStage');
const { LibraryStage } = await import('../../../tests/stage/LibraryStage');
const { RecentlyWatchedListTVSurface } = await import('./RecentlyWatchedListTVSurface');

const Home = () => <RecentlyWatchedListTVSurface isActive onReturnToSidebar={() => {}} />;
// The player lies above the stack.
const ROUTES = [
  { name: 'Home', component: Home },
  { name: 'Player', component: () => null },
];

const films = Array.from({ length: 60 }, (_, index) => {
  const key = `tv:movie:${index}`;
  const name = `Film ${index}`;
  return { id: key, libraryKey: key, providerId: 'tv', type: 'vod', name, lastWatchedAt: 60 - index };
}) as RecentlyWatchedItem[];

test('what was watched just now is in sight after the player, however far the list was scrolled', async () => {
  const stage = document.body.appendChild(document.createElement('div'));
  stage.style.cssText = 'display: flex; width: 400px; height: 700px; position: relative';
  const root = createRoot(stage);
  onTestFinished(() => {
    root.unmount();
    stage.remove();
  });
  root.render(
    <ShellStage profiles={[{ id: 'tv', name: 'TV', type: 'm3u' }]}>
      <LibraryStage
        movies={films.map(
          ({ id, name }) => ({ id, name, providerId: 'tv', streamUrl: `http://tv/${name}` }) as never,
        )}
        recentlyWatched={films}
      >
        <NavigationStack routes={ROUTES} />
      </LibraryStage>
    </ShellStage>,
  );
  const film = (name: string) => page.getByRole('button', { name: new RegExp(`: ${name}$`) });
  await expect.element(film('Film 0')).toBeInViewport();
  for (let row = film('Film 0').element().parentElement; row; row = row.parentElement) row.scrollTop = 2000;
  await expect.element(film('Film 16')).toBeInViewport();
  await film('Film 16').click();
  await expect.poll(() => rootNavigation.getCurrentRoute()?.name).toBe('Player');
  const { returnContentKey } = rootNavigation.getCurrentRoute()?.params ?? {};
  rootNavigation.navigate('Home', { returnContentKey });
  await expect.element(film('Film 16')).toBeInViewport();
});

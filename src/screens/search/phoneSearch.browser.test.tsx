import { createRoot } from 'react-dom/client';
import { expect, onTestFinished, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { androidTv } from '../../../tests/androidTv';
import { installShellDevice } from '../../../tests/stage/installShellDevice';

installShellDevice(androidTv({ isTV: false, isAndroidTV: false, raw: {} }));
const { NavigationStack } = await import('../../ui/ui');
const { ShellStage } = await import('../../../tests/stage/ShellStage');
const { LibraryStage } = await import('../../../tests/stage/LibraryStage');
const { SearchScreenTVSurface } = await import('./SearchScreenTVSurface');

const Home = () => <SearchScreenTVSurface isActive onReturnToSidebar={() => {}} />;

interface LibrarySearch {
  search: string;
  includeAllProviders: boolean;
}

/** Twenty films and twenty series of that name. */
const querySearch = async ({ search, includeAllProviders }: LibrarySearch) =>
  Array.from({ length: 40 }, (_, index) => {
    const name = `${includeAllProviders ? 'any ' : ''}${search} ${index}`;
    return { id: name, name, mediaType: index < 20 ? 'movie' : 'series', resultKey: name };
  });

test('other hits begin with the best one, however far the last ones were scrolled', async () => {
  const access = { catalogRevision: 1, querySearch, findChannelsByGuideKey: async () => new Map() } as never;
  const stage = document.body.appendChild(document.createElement('div'));
  stage.style.cssText = 'display: flex; width: 400px; height: 700px; position: relative';
  const root = createRoot(stage);
  onTestFinished(() => {
    root.unmount();
    stage.remove();
  });
  root.render(
    <ShellStage profiles={['tv', 'cabin'].map((id) => ({ id, name: id, type: 'm3u' }))}>
      <LibraryStage access={access} epg={{}}>
        <NavigationStack routes={[{ name: 'Home', component: Home }]} />
      </LibraryStage>
    </ShellStage>,
  );
  const hit = (name: string) => page.getByRole('button', { name, exact: true });
  const scrollAway = async (from: string, to: string) => {
    await expect.element(hit(from)).toBeInViewport();
    for (let row = hit(from).element().parentElement; row; row = row.parentElement) row.scrollTop = 600;
    await expect.element(hit(to)).toBeInViewport();
  };

  const field = page.getByRole('textbox');
  await userEvent.fill(field, 'harbour');
  await scrollAway('harbour 0', 'harbour 8');
  await userEvent.fill(field, 'ferry');
  await expect.element(hit('ferry 0')).toBeInViewport();
  await scrollAway('ferry 0', 'ferry 8');
  await page.getByText('Search all providers').click();
  await expect.element(hit('any ferry 0')).toBeInViewport();
  await scrollAway('any ferry 0', 'any ferry 8');
  await page.getByRole('tab', { name: 'Series' }).click();
  await expect.element(hit('any ferry 20')).toBeInViewport();
});

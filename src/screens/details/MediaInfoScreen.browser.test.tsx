import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { afterEach, expect, test } from 'vitest';
import { androidTv } from '../../../tests/androidTv';
import { installShellDevice } from '../../../tests/stage/installShellDevice';
import type { MediaInfoRouteParams } from '../../core/routeParams';
import type { FavoriteItem } from '../../library/collectionTypes';
import type { IPTVLibraryAccessValue } from '../../state/contexts/contextValues';

installShellDevice(androidTv());
const { NavigationStack, pressRemoteKey, rootNavigation } = await import('../../ui/ui');
const { ShellStage } = await import('../../../tests/stage/ShellStage');
const { LibraryStage } = await import('../../../tests/stage/LibraryStage');
const contexts = await import('../../state/contexts/iptvContexts');
const { MediaInfoScreenTV } = await import('./MediaInfoScreen');

let unmount = () => {};
afterEach(() => unmount());

const tide = { id: 'cabin:series:1', providerId: 'cabin', name: 'Tide', group: 'Drama', seasons: [] };
const access = { getSeriesById: async () => tide } as object as IPTVLibraryAccessValue;

const routes = [
  { name: 'Home', component: () => null },
  { name: 'MediaInfo', component: MediaInfoScreenTV },
];

/** The library on show is that of the provider "tv". */
async function show(params: MediaInfoRouteParams, actions: object, changes: string[] = []) {
  const page = document.body.appendChild(document.createElement('div'));
  page.style.cssText = 'display: flex; width: 960px; height: 540px; position: relative';
  const root = createRoot(page);
  const known = new Set(['cabin:movie:1']);
  const collections = {
    favorites: [],
    isFavorite: (key: string) => known.has(key),
    removeFavorite: async (key: string) => changes.push(`without ${key}`),
    addFavorite: async ({ libraryKey }: FavoriteItem) => changes.push(`with ${libraryKey}`),
  };
  flushSync(() =>
    root.render(
      <ShellStage profiles={[{ id: 'tv', name: 'TV', type: 'm3u' }]}>
        <LibraryStage access={access}>
          <contexts.IPTVCollectionsContext value={collections as never}>
            <contexts.IPTVProviderDataActionsContext value={actions as never}>
              <NavigationStack routes={routes} />
            </contexts.IPTVProviderDataActionsContext>
          </contexts.IPTVCollectionsContext>
        </LibraryStage>
      </ShellStage>,
    ),
  );
  unmount = () => {
    root.unmount();
    page.remove();
  };
  await expect.poll(rootNavigation.isReady).toBe(true);
  rootNavigation.navigate('MediaInfo', { ...params });
  return page;
}

const hasFocus = (name: string) => expect.poll(() => document.activeElement?.ariaLabel).toBe(name);

test('a favourite of a provider that is not on show has its heart, and can be taken back', async () => {
  const changes: string[] = [];
  const film: MediaInfoRouteParams = {
    id: 'cabin:movie:1',
    type: 'vod',
    title: 'Ferry',
    providerId: 'cabin',
  };
  await show(film, { getVodInfo: async () => null }, changes);
  await hasFocus('Play');
  pressRemoteKey('ArrowRight');
  await hasFocus('Remove from favorites');
  pressRemoteKey('Enter');
  await expect.poll(() => changes).toEqual(['without cabin:movie:1']);
});

test('only a provider that says so leaves a series without its episodes', async () => {
  const params: MediaInfoRouteParams = { id: tide.id, type: 'series', title: 'Tide', providerId: 'cabin' };
  const failing = async () => {
    throw new Error('The provider does not answer');
  };
  await show(params, { getSeriesDetails: failing });
  await hasFocus('Episodes');
  unmount();

  const empty = {
    seriesMetadata: { name: 'Tide' },
    seasons: [],
    completeness: 'empty',
    source: 'xtream-api',
    fetchedAt: 1,
    stale: false,
  };
  const page = await show(params, { getSeriesDetails: async () => empty });
  await expect.poll(() => page.textContent).toContain('No seasons available');
  await hasFocus('Add to favorites');
});

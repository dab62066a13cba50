import { type ReactNode, useContext, useState } from 'react';
import { flushSync } from 'react-dom';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { androidTv } from '../../../tests/androidTv';
import { installShellDevice } from '../../../tests/stage/installShellDevice';
import type { LibraryChannel, LibraryScope } from '../../library/libraryTypes';
import type { PlaybackStream } from '../../library/playback/PlaybackStream';

installShellDevice(androidTv());
const { NavigationStack, Pressable, pressRemoteKey, rootNavigation } = await import('../../ui/ui');
const { HomePartsContext } = await import('../shell/HomeParts');
const { MainLayout } = await import('../shell/MainLayout');
const { LiveTVFlow } = await import('./LiveTVFlow');
const { miniPlayerFocusTarget } = await import('../../state/playback/miniPlayerFocusTarget');
const { playerPresentation } = await import('../../state/playback/playerPresentation');
const { resetTvFocusMemory } = await import('../../tv/focus/TvFocusMemory');
const { ShellStage } = await import('../../../tests/stage/ShellStage');
const contexts = await import('../../state/contexts/iptvContexts');
type Access = import('../../state/contexts/contextValues').IPTVLibraryAccessValue;

const CATEGORIES = [
  { categoryId: 'n', name: 'News', count: 260 },
  { categoryId: 's', name: 'Sport', count: 3 },
  { categoryId: 'e', name: 'Empty', count: 0 },
].map((category) => ({ ...category, providerId: 'tv', providerName: 'TV', kind: 'live', isAdult: false }));

const CHANNELS = CATEGORIES.flatMap(({ categoryId, name, count }) =>
  Array.from({ length: count }, (_, index) => ({
    id: `tv:live:${categoryId}${index + 1}`,
    libraryKey: `tv:live:${categoryId}${index + 1}`,
    providerId: 'tv',
    name: `${name} ${index + 1}`,
    url: `http://tv/${categoryId}${index + 1}`,
    group: name,
    categoryId,
  })),
) as (LibraryChannel & { libraryKey: string })[];

let categories = CATEGORIES;
let channels = CHANNELS;
const idOf = (name: string) => channels.find((channel) => channel.name === name)?.id as string;

const played: PlaybackStream[] = [];
const hide = async ({ itemId, categoryKey }: { itemId?: string; categoryKey?: string }) => {
  if (itemId) channels = channels.filter(({ id }) => id !== itemId);
  else categories = categories.filter(({ categoryId }) => `live:category:${categoryId}` !== categoryKey);
  publishCatalogue();
  if (hidingTakesMs > 0) await new Promise((resolve) => setTimeout(resolve, hidingTakesMs));
};
/** What the order screen reads. */
const readPage = async ({ kind }: { kind: string }, offset: number, limit: number) => {
  if (orderTakesMs > 0) await new Promise((resolve) => setTimeout(resolve, orderTakesMs));
  const keys =
    kind === 'items'
      ? channels.map(({ id }) => id)
      : categories.map(({ categoryId }) => `tv:live:category:${categoryId}`);
  const rows = keys.slice(offset, offset + limit).map((key) => ({ key, title: key }));
  return { revision: 1, total: keys.length, rows, nextOffset: offset + limit };
};
let publishCatalogue = () => {};
let firstPageTakesMs = 0;
let morePagesTakeMs = 0;
let categoriesTakeMs = 0;
let orderTakesMs = 0;
let hidingTakesMs = 0;
let switchScope = (_: LibraryScope) => {};

const askedFirst: string[] = [];
const guide = {
  hasCatchup: () => false,
  async loadEpgWindowForChannels(asked: readonly LibraryChannel[]) {
    askedFirst.push(asked[0]!.name);
    return {};
  },
};

const inAnHour = { start: Date.now() + 3_600_000, end: Date.now() + 7_200_000 };
const film = { id: 'film', channelId: 'n1', title: 'Film', ...inAnHour };
const epgLibrary = { epg: { 'tv:live:n1': [film] }, isGuideLoading: false };

/** The state that the live tab reads beyond what the frame does. */
function LiveStage({ children }: { children: ReactNode }) {
  const [catalogRevision, setRevision] = useState(0);
  publishCatalogue = () => setRevision((revision) => revision + 1);
  const [access] = useState<Partial<Access>>(() => ({
    activeProviderId: 'tv',
    async listCategories() {
      if (categoriesTakeMs > 0) await new Promise((resolve) => setTimeout(resolve, categoriesTakeMs));
      return categories as never;
    },
    async queryLiveChannels({ categoryId, offset = 0, limit = 100 } = {}) {
      const takesMs = offset > 0 ? morePagesTakeMs : firstPageTakesMs;
      if (takesMs > 0) await new Promise((resolve) => setTimeout(resolve, takesMs));
      const inCategory = channels.filter((channel) => channel.categoryId === categoryId);
      return inCategory.slice(offset, offset + limit) as never;
    },
    getChannelById: async (id) => (channels.find((channel) => channel.id === id) ?? null) as never,
  }));
  const parental = useContext(contexts.IPTVParentalContext);
  switchScope = useContext(contexts.IPTVProfilesContext)?.setLibraryScope ?? switchScope;
  const playStream = (stream: PlaybackStream) => played.push(stream) > 0;
  return (
    <contexts.IPTVLibraryAccessContext value={{ ...access, catalogRevision } as Access}>
      <contexts.IPTVParentalContext value={{ ...parental, isChannelLocked: () => false } as never}>
        <contexts.IPTVGuideContext value={guide as never}>
          <contexts.IPTVPlaybackContext value={{ playStream, currentStream: null } as never}>
            <contexts.IPTVCustomizationActionsContext value={{ hideLibraryTarget: hide } as never}>
              <contexts.IPTVLibraryEditorContext value={{ readPage, revision: 1 } as never}>
                <contexts.IPTVEpgLibraryContext value={epgLibrary}>{children}</contexts.IPTVEpgLibraryContext>
              </contexts.IPTVLibraryEditorContext>
            </contexts.IPTVCustomizationActionsContext>
          </contexts.IPTVPlaybackContext>
        </contexts.IPTVGuideContext>
      </contexts.IPTVParentalContext>
    </contexts.IPTVLibraryAccessContext>
  );
}

const Nothing = () => null;
const parts = {
  welcome: Nothing,
  tabs: {
    home: Nothing,
    channels: LiveTVFlow,
    movies: Nothing,
    series: Nothing,
    favorites: Nothing,
    recent: Nothing,
    search: Nothing,
    settings: Nothing,
  },
};
const ROUTES = [
  { name: 'Home', component: () => <MainLayout surface="tv" /> },
  { name: 'Player', component: () => <Pressable aria-label="player" hasTVPreferredFocus /> },
  { name: 'LibrarySort', component: () => <Pressable aria-label="order" hasTVPreferredFocus /> },
];

const focused = () => document.activeElement?.ariaLabel;
const tag = () => (document.activeElement as HTMLElement).dataset.testid;
const press = (...keys: string[]) => {
  for (const key of keys) pressRemoteKey(key);
};
const has = (name: string) => expect.poll(focused).toBe(name);
const chooseCategory = async (from: string, title: string, ...keys: string[]) => {
  press('ArrowLeft');
  await has(`Select category ${from}`);
  press(...keys);
  expect(focused()).toBe(`Select category ${title}`);
  press('Enter');
};
/** As from the player, but without the home screen, which would ask for the focus again a moment later. */
const goTo = async (name: string) => {
  rootNavigation.navigate('Home', { focusChannelId: idOf(name) });
  await has(name);
};

const page = document.createElement('div');
page.style.cssText = 'display: flex; width: 960px; height: 540px; position: relative';
let root: Root;
beforeEach(async () => {
  categories = CATEGORIES;
  channels = CHANNELS;
  firstPageTakesMs = 0;
  morePagesTakeMs = 0;
  categoriesTakeMs = 0;
  orderTakesMs = 0;
  hidingTakesMs = 0;
  played.length = 0;
  resetTvFocusMemory();
  document.body.append(page);
  root = createRoot(page);
  flushSync(() =>
    root.render(
      <ShellStage profiles={[{ id: 'tv', name: 'TV', type: 'm3u' }]}>
        <LiveStage>
          <HomePartsContext value={parts}>
            <NavigationStack routes={ROUTES} />
          </HomePartsContext>
        </LiveStage>
      </ShellStage>,
    ),
  );
  await expect.poll(tag).toBe('home-nav-home');
  press('ArrowDown', 'Enter');
  await has('News 1');
});
afterEach(() => {
  playerPresentation.dispatch({ type: 'stop' });
  root.unmount();
  page.remove();
});

test('left leads to the categories, back to the channel again, and OK to the first one of another', async () => {
  press('ArrowDown', 'ArrowDown', 'ArrowLeft');
  await has('Select category News');
  press('Escape');
  await has('News 3');
  await chooseCategory('News', 'Sport', 'ArrowDown');
  await has('Sport 1');
  expect(document.activeElement?.textContent, 'numbers run on over the categories').toContain('261');
  await chooseCategory('Sport', 'News', 'ArrowUp');
  await has('News 1');
  press('ArrowUp');
  expect(focused(), 'beside it stands the guide').toBe('List view');
  press('ArrowDown');
  expect(focused()).toBe('News 1');
  press('ArrowUp', 'ArrowLeft');
  await has('Select category News');
  press('Escape');
  await has('News 1');
});

test('where what is on now is not known, a channel says what comes next', async () => {
  await expect.poll(() => page.textContent).toContain('Next: Film');
});

/** The press that chose its category plays nothing, and for a moment no other does. */
const play = async (name: string) => {
  await vi.waitFor(() => {
    press('Enter');
    expect(played.map((stream) => stream.name)).toEqual([name]);
  });
  await has('player');
};

test('the press that chose a category plays nothing; a later one does', async () => {
  await chooseCategory('News', 'Sport', 'ArrowDown');
  await has('Sport 1');
  press('Enter');
  expect(played).toEqual([]);
  await play('Sport 1');
  expect(rootNavigation.getCurrentRoute()?.params).toMatchObject({
    focusChannelId: idOf('Sport 1'),
    returnGroupId: 'Sport',
    returnTab: 'channels',
  });
});

test('the player leads back to the channel that it was left on, in its own category and on its third page', async () => {
  await chooseCategory('News', 'Sport', 'ArrowDown');
  await has('Sport 1');
  await play('Sport 1');
  // The home screen asks for the focus while a page is still on its way.
  morePagesTakeMs = 250;
  rootNavigation.navigate('Home', {
    returnTab: 'channels',
    returnGroupId: 'Sport',
    focusChannelId: idOf('News 230'),
  });
  await has('News 230');
  expect(rootNavigation.getCurrentRoute()?.params, 'the next visit begins anew').toEqual({});
});

test('when the channels are refreshed, the guide is asked for those in view, not for the first ones', async () => {
  await goTo('News 230');
  askedFirst.length = 0;
  publishCatalogue();
  await expect.poll(() => askedFirst).toEqual([expect.stringMatching(/^News 2\d\d$/)]);
});

test('a channel that is there no longer leads to the category that was named', async () => {
  await goTo('News 230');
  press('ArrowLeft');
  await has('Select category News');
  press('Escape');
  rootNavigation.navigate('Home', {
    returnTab: 'channels',
    returnGroupId: 'Sport',
    focusChannelId: 'tv:live:gone',
  });
  await has('Sport 1');
});

test('out of an empty category the way leads over its header', async () => {
  await chooseCategory('News', 'Sport', 'ArrowDown');
  await has('Sport 1');
  const headerPlace = () => {
    const { x, y } = document.querySelector('[aria-label="List view"]')?.getBoundingClientRect() ?? {};
    return { x, y };
  };
  const place = headerPlace();
  await chooseCategory('Sport', 'Empty', 'ArrowDown');
  await has('List view');
  expect(headerPlace(), 'it stands where it stood').toEqual(place);
  await chooseCategory('Empty', 'News', 'ArrowUp', 'ArrowUp');
  await has('News 1');
});

test('page keys jump, but not while the sidebar has the focus', async () => {
  rootNavigation.navigate('Home', { returnTab: 'channels', focusChannelId: idOf('News 230') });
  await has('News 230');
  press('PageUp');
  await has('News 224');
  press('PageDown', 'PageDown');
  await has('News 236');
  // Just after the player the home screen does not hear the back key.
  const pressBack = () => {
    press('Escape');
    return vi.waitFor(() => expect(tag()).toBe('home-nav-channels'), 600);
  };
  await pressBack().catch(pressBack);
  press('PageUp', 'ArrowLeft', 'ArrowRight');
  await has('News 236');
  const sidebar = () => document.querySelector('[data-testid=home-nav-channels]')?.textContent;
  await expect.poll(sidebar).not.toContain('Live-TV');
});

test('in the small player the keys are not those of the list', async () => {
  await goTo('News 236');
  const small = document.createElement('div');
  const smallRoot = createRoot(document.body.appendChild(small));
  onTestFinished(() => {
    smallRoot.unmount();
    small.remove();
  });
  const place = { position: 'fixed', left: 1000, top: 400, width: 80, height: 80 } as const;
  flushSync(() =>
    smallRoot.render(
      <Pressable ref={miniPlayerFocusTarget.set} accessibilityLabel="small player" style={place as object} />,
    ),
  );
  playerPresentation.dispatch({ type: 'open', params: {} });
  flushSync(() => playerPresentation.dispatch({ type: 'minimize' }));
  press('ArrowRight');
  await has('small player');
  press('PageDown', 'ArrowLeft');
  await has('News 236');
  press('ArrowLeft');
  await has('Select category News');
  press('Escape');
  await has('News 236');
});

test('a refresh leaves the focus where it is, and a channel that it takes away gives it to the next one', async () => {
  await goTo('News 236');
  publishCatalogue();
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(focused()).toBe('News 236');
  channels = channels.filter(({ name }) => name !== 'News 236');
  publishCatalogue();
  await has('News 237');
});

/** Tells how to let go again. */
const holdEnter = () => {
  const event = (type: string) => new KeyboardEvent(type, { key: 'Enter', bubbles: true });
  const letGo = () => void document.dispatchEvent(event('keyup'));
  document.activeElement?.dispatchEvent(event('keydown'));
  onTestFinished(letGo);
  return letGo;
};

test('a long press leads to the order screen, which leads back to the channel or to its menu', async () => {
  await goTo('News 237');
  const letGo = holdEnter();
  await has('order');
  letGo();
  const { params } = rootNavigation.getCurrentRoute() ?? {};
  expect(params).toEqual({
    scope: { kind: 'items', providerId: 'tv', section: 'live', categoryKey: 'tv:live:category:n' },
    initialKey: idOf('News 237'),
  });
  press('Escape');
  await has('News 237');

  const openMenu = (id: string) => {
    const intent = { id, scope: params?.scope, key: idOf('News 240'), revision: 1, tab: 'channels' };
    rootNavigation.navigate('Home', { libraryActionIntent: intent });
  };
  openMenu('1');
  await has('Add to favorites');
  await vi.waitFor(() => {
    press('Enter');
    expect(document.body.textContent).not.toContain('Add to favorites');
  });
  await has('News 240');
  expect(document.activeElement?.textContent).toContain('favorite');

  openMenu('2');
  await has('Remove from favorites');
  press(...Array(7).fill('ArrowDown'));
  await has('Hide completely');
  await vi.waitFor(() => {
    press('Enter');
    expect(idOf('News 240')).toBeUndefined();
  });
  await has('News 241');
});

test('the order screen leads straight to the menu of a category, not by the categories', async () => {
  await goTo('News 241');
  press('ArrowLeft');
  await has('Select category News');
  const letGo = holdEnter();
  await has('order');
  letGo();
  orderTakesMs = 100;
  const passed: unknown[] = [];
  const note = () => passed.push(focused());
  document.addEventListener('focusin', note);
  const scope = { kind: 'categories', providerId: 'tv', section: 'live' };
  const intent = { id: 'category', scope, key: 'tv:live:category:s', revision: 1, tab: 'channels' };
  rootNavigation.navigate('Home', { returnTab: 'channels', libraryActionIntent: intent });
  await has('Move up');
  document.removeEventListener('focusin', note);
  expect(passed).not.toContainEqual(expect.stringContaining('category'));
  press('Escape');
  await has('Select category Sport');
  press('Escape');
  await has('News 241');
});

test('the order of the categories leads back to them, and a hidden one gives the focus to the next', async () => {
  await goTo('News 241');
  press('ArrowLeft');
  await has('Select category News');
  press('ArrowDown');
  const letGo = holdEnter();
  await has('order');
  letGo();
  const { params } = rootNavigation.getCurrentRoute() ?? {};
  expect(params).toEqual({
    scope: { kind: 'categories', providerId: 'tv', section: 'live' },
    initialKey: 'tv:live:category:s',
  });
  press('Escape');
  await has('Select category Sport');
  press('Escape');
  await has('News 241');

  const intent = {
    id: 'first',
    scope: params?.scope,
    key: 'tv:live:category:n',
    revision: 1,
    tab: 'channels',
  };
  rootNavigation.navigate('Home', { libraryActionIntent: intent });
  await has('Move down');
  press('ArrowUp');
  expect(focused(), 'the first one can go no further').toBe('Move up');
  press('Escape');
  await has('Select category News');
  rootNavigation.navigate('Home', {
    libraryActionIntent: { ...intent, id: '3', key: 'tv:live:category:s' },
  });
  await has('Move up');
  press(...Array(5).fill('ArrowDown'));
  await has('Hide completely');
  await vi.waitFor(() => {
    press('Enter');
    expect(categories).toHaveLength(2);
  });
  await has('Select category Empty');
  categories = categories.slice(0, 1);
  publishCatalogue();
  await has('Select category News');
  press('Escape');
  await has('News 241');
});

test('the next category has the focus also where the others have come before the menu of a hidden one closes', async () => {
  hidingTakesMs = 100;
  const scope = { kind: 'categories', providerId: 'tv', section: 'live' };
  for (const [category, next] of [
    ['s', 'Select category Empty'],
    ['e', 'Select category News'],
    ['n', 'List view'],
  ]) {
    const key = `tv:live:category:${category}`;
    const intent = { id: key, scope, key, revision: 1, tab: 'channels' };
    rootNavigation.navigate('Home', { libraryActionIntent: intent });
    await expect.poll(() => document.body.textContent).toContain('Hide completely');
    press(...Array(9).fill('ArrowDown'), 'ArrowUp');
    await has('Hide completely');
    await vi.waitFor(() => {
      press('Enter');
      expect(categories.map(({ categoryId }) => categoryId)).not.toContain(category);
    });
    await has(next as string);
  }
});

test('what belongs to other providers goes at once, and not when theirs has come', async () => {
  await goTo('News 241');
  categoriesTakeMs = 200;
  flushSync(() => switchScope({ type: 'all' }));
  await Promise.resolve();
  expect(document.body.textContent).not.toContain('News 241');
  await expect.poll(focused).toMatch(/^News/);
});

test('a category that is called differently, since another provider has one of its name, keeps the focus', async () => {
  const [news, ...others] = categories as [(typeof categories)[0]];
  const header = () => document.body.textContent;
  press('ArrowDown', 'ArrowDown');
  const channel = focused() ?? '';
  expect(channel).toMatch(/^News/);
  for (const [next, title] of [
    [[{ ...news, providerId: 'cabin', providerName: 'Cabin' }, news, ...others], 'News · TV'],
    [[news, ...others], 'News'],
  ] as const) {
    categories = [...next];
    publishCatalogue();
    await expect.poll(header).toContain(`${title}Sort categories`);
    expect(focused(), title).toBe(channel);
  }
});

const goToSidebar = async (entry: string) => {
  press('Escape');
  await expect.poll(tag).toBe(entry);
};
const enterFrom = async (entry: string) => {
  await goToSidebar(entry);
  // Only a tab that is opened anew reads anew.
  if (entry === 'home-nav-channels') press('ArrowUp', 'Enter');
  else press('ArrowDown', 'Enter');
};

test('a provider without channels gives the focus to the header, and one that takes long to its first channel', async () => {
  categories = [];
  await enterFrom('home-nav-channels');
  await enterFrom('home-nav-home');
  await has('List view');
  categories = CATEGORIES;
  categoriesTakeMs = 2_600;
  await enterFrom('home-nav-channels');
  await enterFrom('home-nav-home');
  await expect.poll(focused).toMatch(/^News/);
});

test('a direction key that is pressed while the channels load does not keep the focus from them', async () => {
  categoriesTakeMs = 800;
  await enterFrom('home-nav-channels');
  await enterFrom('home-nav-home');
  await expect
    .poll(
      () => {
        const isThere = document.querySelector('[aria-label="List view"]') !== null;
        if (!isThere) press('ArrowDown');
        return isThere;
      },
      { interval: 20 },
    )
    .toBe(true);
  await expect.poll(focused).toMatch(/^News/);
});

test('whoever goes back to the sidebar while the channels load stays there', async () => {
  firstPageTakesMs = 800;
  await chooseCategory('News', 'Sport', 'ArrowDown');
  await goToSidebar('home-nav-channels');
  await expect.poll(() => document.querySelector('[aria-label="Sport 1"]')).not.toBeNull();
  expect(tag()).toBe('home-nav-channels');
});

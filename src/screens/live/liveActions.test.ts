import { expect, test } from 'vitest';
import type { LibraryActionItem } from '../../browse/LibraryActionMenu';
import { buildProviderLibraryDataGroups } from '../../browse/libraryGroups';
import { buildLibraryKey } from '../../library/keys/libraryKey';
import type { LiveChannel } from './LiveChannelList';
import { getLiveActions, type LiveActionMenuTarget, type LiveActionServices } from './liveActions';

const channels = ['1', '2', '3'].map((id) => {
  const key = buildLibraryKey('tv', 'live', id);
  return {
    id: key,
    libraryKey: key,
    providerId: 'tv',
    name: id,
    url: '',
    categoryId: 'c',
    isAdult: id === '3',
  };
}) as LiveChannel[];
const groups = buildProviderLibraryDataGroups(
  'live',
  ['News', 'Sport'].map((name) => ({
    kind: 'live',
    providerId: 'tv',
    providerName: 'TV',
    categoryId: name,
    name,
    isAdult: false,
    sortOrder: 0,
    count: 1,
  })),
);

/** Notes what is called, with its arguments. */
function menuOf(target: LiveActionMenuTarget, facts: Partial<LiveActionServices> = {}) {
  const calls: unknown[][] = [];
  const services = new Proxy(
    {
      groups,
      channels,
      guideKeys: ['key'],
      hasPin: true,
      isFavorite: () => false,
      t: (key: string) => key,
      ...facts,
    },
    {
      get: (known, name: string) =>
        name in known ? known[name as never] : (...values: unknown[]) => void calls.push([name, ...values]),
    },
  ) as unknown as LiveActionServices;
  const actions = getLiveActions(target, services);
  const press = (key: string) =>
    (actions.find((action) => action.key === key) as LibraryActionItem).onPress();
  const disabled = actions.filter((action) => action.disabled).map(({ key }) => key);
  return { actions, calls, press, disabled };
}
const channelAt = (index: number) => channels[index] as LiveChannel;

test.each<[string, LiveActionMenuTarget, string[]]>([
  ['first channel', { kind: 'channel', channel: channelAt(0) }, ['move-up', 'move-start']],
  ['channel between others', { kind: 'channel', channel: channelAt(1) }, []],
  ['last channel', { kind: 'channel', channel: channelAt(2) }, ['move-down', 'move-end']],
  [
    'last loaded channel of a longer list',
    { kind: 'channel', channel: channelAt(2), place: { index: 2, total: 9 } },
    [],
  ],
  ['last category', { kind: 'category', group: groups[1] as never }, ['move-down', 'move-end']],
])('the %s cannot be moved further', (_, target, disabled) => {
  expect(menuOf(target).disabled).toEqual(disabled);
});

test('without a PIN, protecting leads to the screen that sets one and then protects', () => {
  const target = { kind: 'channel', channel: channelAt(0) } as const;
  const item = {
    type: 'item',
    section: 'live',
    itemId: channelAt(0).id,
    categoryKey: 'live:category:c',
    providerId: 'tv',
  };
  const withPin = menuOf(target);
  withPin.press('protect');
  expect(withPin.calls).toEqual([['protectLibraryTarget', item]]);
  const without = menuOf(target, { hasPin: false });
  without.press('protect');
  expect(without.calls).toEqual([['queueLibraryProtectionTarget', item], ['openPinSetup']]);
  const adult = menuOf({ kind: 'channel', channel: channelAt(2) });
  adult.press('unprotect');
  expect(adult.calls[0]?.[0]).toBe('unprotectLibraryTarget');
});

test('without a guide there is nothing to match', () => {
  expect(menuOf({ kind: 'channel', channel: channelAt(1) }, { guideKeys: [] }).disabled).toEqual([
    'epg-match',
  ]);
  const { actions } = menuOf({ kind: 'epgMatch', channel: channelAt(1) }, { guideKeys: [] });
  expect(actions.map(({ key, disabled }) => [key, disabled])).toEqual([['no-epg-candidates', true]]);
});

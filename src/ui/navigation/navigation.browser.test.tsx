import { useEffect, useState } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { androidTv } from '../../../tests/androidTv';
import { installNativeModules } from '../../native/nativeModules';

installNativeModules({ deviceFacts: androidTv() });
const ui = await import('../ui');
const {
  Modal,
  NavigationStack,
  Pressable,
  pressRemoteKey,
  rootNavigation,
  ScrollView,
  TVFocusGuideView,
  View,
} = ui;
const { useFocusEffect, useIsFocused, useNavigation, useRemovalHold, useRoute } = ui;

const log: string[] = [];
const focused = () => (document.activeElement as HTMLElement).dataset.testid;
const press = (...keys: string[]) => {
  for (const key of keys) pressRemoteKey(key);
};
const tile = (name: string, onPress?: () => void) => (
  <Pressable
    key={name}
    testID={name}
    style={{ height: 200 }}
    onPress={onPress}
    onFocus={() => log.push(`${name} focus`)}
  />
);

function Home() {
  const navigation = useNavigation();
  const { params } = useRoute();
  const isFocused = useIsFocused();
  useFocusEffect(onHome);
  useEffect(() => {
    if (params) log.push(`params ${JSON.stringify(params)} ${focused()}`);
  }, [params]);
  useEffect(() => navigation.on('transitionEnd', () => log.push('home is shown')), [navigation]);
  return (
    <TVFocusGuideView autoFocus style={{ flex: 1 }}>
      <ScrollView testID="scroller" style={{ height: 300, flexGrow: 0 }}>
        {['one', 'two', 'three'].map((name) => tile(name, () => navigation.navigate('Details', { name })))}
      </ScrollView>
      <View testID={isFocused ? 'live' : 'covered'} />
    </TVFocusGuideView>
  );
}

const onHome = () => {
  log.push('home on top');
  return () => void log.push('home covered');
};

function Details() {
  const navigation = useNavigation();
  const { params } = useRoute();
  useRemovalHold(params?.name === 'two', (action) => {
    log.push('refused');
    navigation.dispatch(action);
  });
  return tile('play', () => navigation.popTo('Home', { returned: params?.name }));
}

const ROUTES = [
  { name: 'Home', component: Home },
  { name: 'Details', component: Details },
];

test('from the tile to its details and back to the same tile, in the same place', async () => {
  rootNavigation.navigate('Details');
  expect(rootNavigation.isReady(), 'earlier calls are skipped').toBe(false);
  const host = document.body.appendChild(document.createElement('div'));
  host.style.cssText = 'display: flex; height: 600px; position: relative';
  const root = createRoot(host);
  flushSync(() => root.render(<NavigationStack routes={ROUTES}>{tile('beside')}</NavigationStack>));
  expect(rootNavigation.isReady()).toBe(true);
  await expect.poll(focused).toBe('one');

  press('ArrowDown', 'ArrowDown');
  const scroller = document.querySelector('[data-testid=scroller]') as HTMLElement;
  expect([focused(), scroller.scrollTop]).toEqual(['three', 300]);
  log.length = 0;
  press('Enter');
  expect([focused(), document.querySelector('[data-testid=covered]') !== null]).toEqual([undefined, true]);
  press('ArrowUp');
  expect(focused(), 'the covered screen gets no focus').toBe('play');
  press('Escape');
  expect([focused(), scroller.scrollTop]).toEqual(['three', 300]);
  await expect
    .poll(() => log)
    .toEqual(['home covered', 'play focus', 'three focus', 'home on top', 'home is shown']);

  log.length = 0;
  press('ArrowUp', 'Enter', 'ArrowUp', 'Enter');
  // Focus is back, and told, before the effects that react to the new parameters.
  await expect
    .poll(() => log)
    .toEqual([
      'two focus',
      'home covered',
      'play focus',
      'refused',
      'two focus',
      'home on top',
      'params {"returned":"two"} two',
      'home is shown',
    ]);
  root.unmount();
});

function HomeWithMenu() {
  const navigation = useNavigation();
  const [isOpen, setOpen] = useState(false);
  const showDetails = () => {
    setOpen(false);
    navigation.navigate('Details');
  };
  return (
    <View>
      {tile('film', () => setOpen(true))}
      <Modal visible={isOpen}>{tile('details', showDetails)}</Modal>
    </View>
  );
}

test('an entry of a menu that leads to another screen does not pass through the one below', async () => {
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  const routes = [{ name: 'Home', component: HomeWithMenu }, ROUTES[1] as (typeof ROUTES)[1]];
  flushSync(() => root.render(<NavigationStack routes={routes} />));
  press('ArrowDown', 'Enter', 'ArrowDown');
  log.length = 0;
  press('Enter', 'ArrowDown', 'Escape');
  expect(log).toEqual(['play focus', 'film focus']);
  root.unmount();
});

let draws = 0;
function Covered() {
  useIsFocused();
  useRoute();
  draws += 1;
  return null;
}

test('what a covered screen shows is not drawn again while people go on above it', () => {
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  const routes = [
    { name: 'Home', component: Covered },
    { name: 'Details', component: View },
    { name: 'Season', component: View },
  ];
  flushSync(() => root.render(<NavigationStack routes={routes} />));
  flushSync(() => rootNavigation.navigate('Details'));
  expect(draws, 'at first, and covered').toBe(2);
  flushSync(() => rootNavigation.navigate('Season'));
  flushSync(() => rootNavigation.navigate('Season', { season: 2 }));
  expect(draws).toBe(2);
  root.unmount();
});

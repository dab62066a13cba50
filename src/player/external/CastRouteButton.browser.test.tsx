/*
 * Renders the cast button in a browser with a fake sender, whose receiver the tests swap through
 * the variable `client`. Each load and each start of casting is written to one log, and told()
 * waits a moment, then returns and empties it. So every expectation covers just what happened
 * since the last one.
 */
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { View } from 'react-native';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { androidTv } from '../../../tests/androidTv';
import type { CastClient, CastMedia } from '../../native/castSender';
import { installNativeModules } from '../../native/nativeModules';

let client: CastClient | null = null;
installNativeModules({
  deviceFacts: androidTv({ isTV: false, raw: {} }),
  castSender: {
    // A plain variable, not React state: a new client is noticed only with the next show().
    useCastClient: () => client,
    CastButton: ({ style }) => <View testID="sender" style={style} />,
  },
});
// Static imports would be evaluated before installNativeModules runs, so the modules that need the
// fake sender are imported here.
await import('../../core/i18n/translationService');
const { CastRouteButton } = await import('./CastRouteButton');

const CHANNEL = {
  streamUrl: 'http://tv.example/1.m3u8',
  streamKind: 'hls' as const,
  title: 'News',
  isLive: true,
};

let page: HTMLElement;
let root: ReturnType<typeof createRoot>;
let log: string[];

function show(change: Partial<Parameters<typeof CastRouteButton>[0]> = {}): void {
  // Renders at once, so that the page can be read on the next line.
  flushSync(() =>
    root.render(<CastRouteButton {...CHANNEL} {...change} onCastStarted={() => log.push('started')} />),
  );
}

/**
 * Logs before it answers, so a load that is refused or still open is seen as well.
 */
const receiver = (load: (media: CastMedia) => Promise<void> = async () => {}): CastClient => ({
  load(media) {
    log.push(`${media.contentUrl} ${media.contentType} ${media.streamType} ${media.metadata.title}`);
    return load(media);
  },
});

async function told(): Promise<string> {
  await new Promise((resolve) => setTimeout(resolve));
  return log.splice(0).join(', ');
}

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  log = [];
  client = null;
  page = document.body.appendChild(document.createElement('div'));
  page.style.cssText = 'position: fixed; top: 0; left: 0';
  root = createRoot(page);
});
afterEach(() => {
  root.unmount();
  page.remove();
  vi.restoreAllMocks();
});

test('a press on icon or label reaches the button of the sender', () => {
  show({ style: { flexDirection: 'row', width: 120, height: 40 } });
  expect(page.textContent).toMatch(/Cast$/);
  // At 8 the point lies on the icon, which is 22 wide, and 110 is near the right end of the 120.
  // elementFromPoint passes over what has no pointer events, so it finds the button beneath.
  for (const x of [8, 40, 110])
    expect(document.elementFromPoint(x, 12)?.getAttribute('data-testid')).toBe('sender');
});

test('a receiver gets each stream once', async () => {
  show();
  expect(await told()).toBe('');
  client = receiver();
  show();
  const news = 'http://tv.example/1.m3u8 application/x-mpegURL live News, started';
  expect(await told()).toBe(news);
  show({ title: 'Sport' });
  expect(await told()).toBe('');
  show({ streamUrl: 'http://tv.example/2.mp4', streamKind: 'mp4', isLive: false });
  expect(await told()).toBe('http://tv.example/2.mp4 video/mp4 buffered News, started');

  // Without a client the loader forgets its key, and the receiver that comes next gets the same
  // stream again.
  client = null;
  show();
  client = receiver();
  show();
  expect(await told()).toBe(news);
});

test('a receiver that refuses is asked again with the next change', async () => {
  // The refusal clears the loaded key. The new title then runs the effect again, and this time it
  // does load.
  client = receiver(() => Promise.reject(new Error('busy')));
  show();
  expect(await told()).toMatch(/ News$/);
  show({ title: 'Sport' });
  expect(await told()).toMatch(/ Sport$/);
});

test('the app plays on when the receiver has gone before it was ready', async () => {
  let beReady = () => {};
  // The load stays open until beReady is called. By then the client is gone, so 'started' must not
  // appear.
  client = receiver(
    () =>
      new Promise((resolve) => {
        beReady = resolve;
      }),
  );
  show();
  expect(await told()).toMatch(/ News$/);
  client = null;
  show();
  beReady();
  expect(await told()).toBe('');
});

// Each show() begins from CHANNEL: the first has an address but no content type, the second a kind
// that can be played but no address.
test('what no receiver can play is not offered', () => {
  show({ streamKind: 'unknown' });
  expect(page.textContent).toBe('');
  show({ streamUrl: undefined });
  expect(page.textContent).toBe('');
});

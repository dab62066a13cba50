import { type Browser, chromium } from 'playwright';
import { afterAll, beforeAll, beforeEach, test } from 'vitest';
import { findChromium } from '../../host/findChromium.mjs';
import { TRACK_TONES } from '../media/encode';
import type { StreamName } from '../media/streamsToTry';
import { ONE_VIEWER } from '../provider/AccountConnections';
import { type ProviderServer, startProviderServer } from '../provider/startProviderServer';
import { FurnishedHomes } from './FurnishedHomes';

const STREAMS = ['Two languages'] as const satisfies readonly StreamName[];

let browser: Browser;
let provider: ProviderServer;
let homes: FurnishedHomes;
beforeAll(async () => {
  [browser, provider] = await Promise.all([
    chromium.launch({ executablePath: findChromium() ?? undefined }),
    startProviderServer({ hasStreamsToTry: true }),
  ]);
  homes = new FurnishedHomes(browser, provider);
  await provider.streams.prepare(...STREAMS);
});
afterAll(async () => {
  await Promise.all([browser.close(), provider.close()]);
  homes.remove();
});
beforeEach(() => void Object.assign(provider.streams.account, ONE_VIEWER, { mostAtOnce: 0 }));

const patiently = { timeout: 30_000 };

test('a live channel in another language and with subtitles, over one connection', async (context) => {
  const { expect } = context;
  const { openLink, page, remote, viewer, complaints } = await homes.open(context);
  const near = (tone: number) => expect.toSatisfy((heard: number) => Math.abs(heard - tone) < 10);
  const sounds = (track: number) =>
    expect.poll(() => viewer.listen(), patiently).toMatchObject({ tone: near(TRACK_TONES[track]!) });
  const [, id] = /(\d+)\.ts$/.exec(provider.addressOf('Two languages')) ?? [];
  openLink(`de.orvani.redizevodeziz://top-shelf?kind=live&id=${id}`);
  await expect.poll(() => viewer.look(), patiently).toMatchObject({ title: 'Two languages' });
  await sounds(0);
  const choose = async (action: string, direction: 'Up' | 'Down', option: string) => {
    await remote.press('Enter');
    await remote.waitFor('Pause');
    await remote.moveTo('Right', action);
    await remote.press('Enter');
    await remote.moveTo(direction, option);
    await remote.press('Enter');
    // The actions go by themselves.
    await page.getByTestId('overlay:pause').waitFor({ state: 'hidden' });
  };
  await choose('Audio tracks: Deutsch · ger', 'Down', 'English, eng');
  await sounds(1);
  await choose('Subtitles: Subtitles off', 'Down', 'Deutsch, ger');
  await expect.poll(() => viewer.look(), patiently).toMatchObject({ subtitles: 'dvb' });
  await sounds(1);
  await choose('Subtitles: Deutsch · ger', 'Up', 'Subtitles off');
  await expect.poll(() => viewer.look(), patiently).toMatchObject({ subtitles: undefined });
  await sounds(1);
  expect(provider.requests.filter(({ path }) => path.startsWith('/live/'))).toHaveLength(1);
  expect(complaints).toEqual([]);
});

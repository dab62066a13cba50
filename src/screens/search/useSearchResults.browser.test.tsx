import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { androidTv } from '../../../tests/androidTv';
import { installShellDevice } from '../../../tests/stage/installShellDevice';
import type { EpgRecord } from '../../library/epgTypes';

installShellDevice(androidTv());
const { ShellStage } = await import('../../../tests/stage/ShellStage');
const { IPTVEpgLibraryContext, IPTVLibraryAccessContext } = await import('../../state/contexts/iptvContexts');
const { useSearchResults } = await import('./useSearchResults');

const HOUR_MS = 3_600_000;

/** What runs on the only channel. */
function guideWith(title: string): EpgRecord {
  const start = Date.now();
  return { 'one.tv': [{ id: title, channelId: 'one.tv', title, start, end: start + HOUR_MS }] } as never;
}

let names: string[] = [];

function Hits() {
  names = useSearchResults('harbour', false).hits.map(({ name }) => name);
  return null;
}

test('a new programme joins the hits without another search of the library', async () => {
  const film = { id: '1', name: 'Harbour', mediaType: 'movie', resultKey: 'film' };
  const querySearch = vi.fn(async () => [film]);
  const channel = { id: 'one', name: 'One', url: 'http://tv/one' };
  const access = {
    activeProviderId: 'tv',
    catalogRevision: 1,
    querySearch,
    findChannelsByGuideKey: async () => new Map([['one.tv', channel]]),
  } as never;
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  const show = (epg: EpgRecord) =>
    root.render(
      <ShellStage profiles={[{ id: 'tv', name: 'TV', type: 'm3u', url: 'http://tv' }]}>
        <IPTVLibraryAccessContext value={access}>
          <IPTVEpgLibraryContext value={{ epg } as never}>
            <Hits />
          </IPTVEpgLibraryContext>
        </IPTVLibraryAccessContext>
      </ShellStage>,
    );
  show(guideWith('Harbour nights'));
  await expect.poll(() => names).toEqual(['Harbour', 'Harbour nights']);
  show(guideWith('Harbour mornings'));
  await expect.poll(() => names).toEqual(['Harbour', 'Harbour mornings']);
  expect(querySearch).toHaveBeenCalledTimes(1);
  root.unmount();
});

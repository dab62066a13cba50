import { createRoot } from 'react-dom/client';
import { expect, onTestFinished, test, vi } from 'vitest';
import { androidTv } from '../../../tests/androidTv';
import { installShellDevice } from '../../../tests/stage/installShellDevice';
import type { EpgRecord } from '../../library/epgTypes';

installShellDevice(androidTv());
const { ShellStage } = await import('../../../tests/stage/ShellStage');
const { IPTVEpgLibraryContext, IPTVLibraryAccessContext } = await import('../../state/contexts/iptvContexts');
const { useIPTVParental } = await import('../../state');
const { useSearchResults } = await import('./useSearchResults');

const HOUR_MS = 3_600_000;

/** What runs on the only channel. */
function guideWith(title: string): EpgRecord {
  const start = Date.now();
  return { 'one.tv': [{ id: title, channelId: 'one.tv', title, start, end: start + HOUR_MS }] } as never;
}

let names: string[] = [];
let lock = () => {};

function Hits({ text }: { text: string }) {
  lock = useIPTVParental().lockAdultContent;
  names = useSearchResults(text, false).hits.map(({ name }) => name);
  return null;
}

function stage(access: object) {
  names = [];
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  onTestFinished(() => root.unmount());
  return (text: string, epg: EpgRecord = {}) =>
    root.render(
      <ShellStage profiles={[{ id: 'tv', name: 'TV', type: 'm3u', url: 'http://tv' }]}>
        <IPTVLibraryAccessContext value={{ activeProviderId: 'tv', catalogRevision: 1, ...access } as never}>
          <IPTVEpgLibraryContext value={{ epg } as never}>
            <Hits text={text} />
          </IPTVEpgLibraryContext>
        </IPTVLibraryAccessContext>
      </ShellStage>,
    );
}

test('a new programme joins the hits without another search of the library', async () => {
  const film = { id: '1', name: 'Harbour', mediaType: 'movie', resultKey: 'film' };
  const querySearch = vi.fn(async () => [film]);
  const channel = { id: 'one', name: 'One', url: 'http://tv/one' };
  const show = stage({ querySearch, findChannelsByGuideKey: async () => new Map([['one.tv', channel]]) });
  show('harbour', guideWith('Harbour nights'));
  await expect.poll(() => names).toEqual(['Harbour', 'Harbour nights']);
  show('harbour', guideWith('Harbour mornings'));
  await expect.poll(() => names).toEqual(['Harbour', 'Harbour mornings']);
  expect(querySearch).toHaveBeenCalledTimes(1);
});

test('an emptied field forgets its hits: they are no answer to what is typed next', async () => {
  const asked = vi.fn();
  const querySearch = ({ search }: { search: string }) => {
    asked(search);
    if (search === 'otters') return new Promise(() => {});
    return Promise.resolve([{ id: '1', name: 'Harbour', mediaType: 'movie', resultKey: 'film' }]);
  };
  const show = stage({ querySearch });
  show('harbour');
  await expect.poll(() => names).toEqual(['Harbour']);
  show('');
  await expect.poll(() => names).toEqual([]);
  // Before the field has come to rest.
  show('otters');
  await expect.poll(() => asked.mock.lastCall).toEqual(['otters']);
  expect(names).toEqual([]);
});

test('what has been locked is gone at once, however busy the library is', async () => {
  const hit = (name: string, isAdult: boolean) => ({
    ...{ id: name, name, isAdult, mediaType: 'movie', resultKey: name },
  });
  const querySearch = ({ includeAdult }: { includeAdult: boolean }) =>
    includeAdult ? Promise.resolve([hit('Harbour', false), hit('Harbour XXX', true)]) : new Promise(() => {});
  stage({ querySearch })('harbour');
  await expect.poll(() => names).toEqual(['Harbour', 'Harbour XXX']);
  lock();
  await new Promise((resolve) => setTimeout(resolve, 500));
  expect(names).toEqual(['Harbour']);
});

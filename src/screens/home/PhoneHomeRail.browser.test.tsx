/*
 * Renders the phone rail into the page and measures its pictures. A movie and a favourite channel
 * share one picture address, so a difference in width comes from how the card treats posters and
 * logos.
 */
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { androidTv } from '../../../tests/androidTv';
import { installShellDevice } from '../../../tests/stage/installShellDevice';
import type { HomeTile } from './homeTiles';

// An inline picture loads without a network, so the card does not fall into its error path.
vi.mock('../../native/pictureAddress', () => ({
  pictureAddress: () => 'data:image/gif;base64,R0lGODlhAQABAIAAAP///wAAACH5BAEAAAAALAAAAAABAAEAAAICRAEAOw==',
}));
installShellDevice(androidTv({ isTV: false, isAndroidTV: false, raw: {} }));
/**
 * Imported dynamically, because static imports would run before the device is installed above.
 */
const { ShellStage } = await import('../../../tests/stage/ShellStage');
const { PhoneHomeRail } = await import('./PhoneHomeRail');

const PICTURE = 'http://tv/picture';

test('a poster fills its card, and the logo of a channel keeps its distance', async () => {
  const page = document.body.appendChild(document.createElement('div'));
  const root = createRoot(page);
  const identity = { id: '1', libraryKey: 'tv:live:1', providerId: 'tv', providerItemId: '1' };
  const tiles: HomeTile[] = [
    { kind: 'movie', key: 'movie', item: { id: '1', name: 'Salt', streamUrl: '', cover: PICTURE } },
    {
      kind: 'favorite',
      key: 'channel',
      item: { ...identity, type: 'live', name: 'One', icon: PICTURE, addedAt: 0 },
    },
  ];
  flushSync(() =>
    root.render(
      <ShellStage profiles={[]}>
        <PhoneHomeRail
          id="movies"
          onPress={() => {}}
          onSeeAll={() => {}}
          seeAllTab="movies"
          tiles={tiles}
          titleKey="movies"
        />
      </ShellStage>,
    ),
  );
  const widths = () => [...page.querySelectorAll('img')].map(({ width }) => width);
  // The picture box is 108 wide and leaves 106 inside it. The logo takes 84% of that, 89.04, which
  // `width` reports as 89.
  await expect.poll(widths).toEqual([106, 89]);
  root.unmount();
  page.remove();
});

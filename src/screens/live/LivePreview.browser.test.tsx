import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { androidTv } from '../../../tests/androidTv';
import { installShellDevice } from '../../../tests/stage/installShellDevice';
import { createPublishedValue } from '../../core/publishedValue';
import type { LiveChannel } from './LiveChannelList';

installShellDevice(androidTv());
const { LivePreview } = await import('./LivePreview');
const { ShellStage } = await import('../../../tests/stage/ShellStage');
const { IPTVPlaybackContext } = await import('../../state/contexts/iptvContexts');

const channels = ['One', 'Two', 'Three'].map((name) => ({
  id: name,
  libraryKey: name,
  name,
})) as LiveChannel[];

test('what plays in the small player counts until a row has had the focus', async () => {
  const focusedChannelId = createPublishedValue<string | null>(null);
  const page = document.body.appendChild(document.createElement('div'));
  const root = createRoot(page);
  flushSync(() =>
    root.render(
      <ShellStage profiles={[]}>
        <IPTVPlaybackContext value={{ currentStream: { id: 'Two' } } as never}>
          <LivePreview channels={channels} focusedChannelId={focusedChannelId} />
        </IPTVPlaybackContext>
      </ShellStage>,
    ),
  );
  await expect.poll(() => page.textContent).toContain('Two');
  for (const name of ['Three', 'One']) {
    focusedChannelId.set(name);
    await expect.poll(() => page.textContent).toContain(name);
    expect(page.textContent).not.toContain('Two');
    await new Promise((resolve) => setTimeout(resolve, 200));
  }
  // A held key: only what people can look at is drawn.
  for (const name of ['Two', 'One', 'Three']) flushSync(() => focusedChannelId.set(name));
  expect(page.textContent).toContain('Two');
  await expect.poll(() => page.textContent).toContain('Three');
  root.unmount();
});

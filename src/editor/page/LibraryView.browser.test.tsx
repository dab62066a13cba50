import { createRoot } from 'react-dom/client';
import { expect, onTestFinished, test, vi } from 'vitest';
import { EditorClient } from './EditorClient';
import { LibraryView } from './LibraryView';

test.each([
  ['changes while it is read', 503],
  ['has changed since', 409],
])('a browser sees a library that %s a moment later, and no failure', async (_, refusal) => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  let revision = 1;
  let refusals = 1;
  vi.spyOn(window, 'fetch').mockImplementation(async (path) => {
    const replies: Record<string, object> = {
      '/api/providers': { providers: [{ id: 'tv', title: 'TV' }] },
      '/api/revision': { revision },
      '/api/page': {
        revision,
        rows: [{ key: 'a', title: `News ${revision}` }],
        total: 1,
        nextOffset: null,
      },
    };
    const [route = ''] = String(path).split('?');
    const isRefused = route === '/api/page' && refusals > 0;
    if (isRefused) refusals -= 1;
    return Response.json(replies[route], { status: isRefused ? refusal : 200 });
  });
  const page = document.body.appendChild(document.createElement('div'));
  const root = createRoot(page);
  onTestFinished(() => {
    root.unmount();
    page.remove();
    vi.useRealTimers();
    vi.restoreAllMocks();
  });
  root.render(<LibraryView client={new EditorClient('token')} onEnd={() => {}} />);
  /** While the page looks again and again. */
  const showsInTime = (text: string) =>
    expect
      .poll(async () => {
        await vi.advanceTimersByTimeAsync(3_000);
        return page.textContent;
      })
      .toContain(text);
  await showsInTime('News 1');

  const notices = new Set<string>();
  const watch = new MutationObserver(() =>
    notices.add(page.querySelector('[role=alert]')?.textContent ?? ''),
  );
  watch.observe(page, { subtree: true, childList: true, characterData: true });
  revision = 2;
  refusals = 1;
  await showsInTime('News 2');
  expect([refusals, ...notices]).toEqual([0, '']);
});

/*
 * Runs the library view with the real client against a mocked fetch, to see how it follows a
 * library that changes under it. Each test scripts the answers of the television and moves the
 * timers by hand, so that refusals and late answers arrive in a chosen order. The tests watch what
 * the page shows, notices included, and in the last one what the television has stored.
 */
import { createRoot } from 'react-dom/client';
import { expect, onTestFinished, test, vi } from 'vitest';
import { EditorClient } from './EditorClient';
import { LibraryView } from './LibraryView';

const page = document.createElement('div');

/** The library of a television that answers so. */
function showLibrary(answer: (route: string, body: string) => Response | Promise<Response>): void {
  // Only the timeouts are faked; promises and observers go on as usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  // The route comes without its query, so one entry answers for each offset and limit. A request
  // without a body gives the text 'undefined'.
  vi.spyOn(window, 'fetch').mockImplementation(async (path, init) =>
    answer(String(path).split('?')[0] ?? '', String(init?.body)),
  );
  document.body.append(page);
  const root = createRoot(page);
  onTestFinished(() => {
    root.unmount();
    page.remove();
    vi.useRealTimers();
    vi.restoreAllMocks();
  });
  root.render(<LibraryView client={new EditorClient('token')} onEnd={() => {}} />);
}

/** While the page looks again and again. */
const showsInTime = (text: string) =>
  expect
    .poll(async () => {
      // Each poll moves the time on by three seconds, so the page gets to its next look without
      // real waiting.
      await vi.advanceTimersByTimeAsync(3_000);
      return page.textContent;
    })
    .toContain(text);

const PROVIDERS = { providers: [{ id: 'tv', title: 'TV' }] };
/**
 * The title carries the revision, so the text on the page tells which reading it comes from.
 */
const pageAt = (revision: number) => ({
  revision,
  rows: [{ key: 'a', title: `News ${revision}` }],
  total: 1,
  nextOffset: null,
});

// The client turns 503 into 'failed' and 409 into 'conflict'; a single refusal of either kind must
// pass without a notice.
test.each([
  ['changes while it is read', 503],
  ['has changed since', 409],
])('a browser sees a library that %s a moment later, and no failure', async (_, refusal) => {
  let revision = 1;
  let refusals = 1;
  showLibrary((route) => {
    // Built anew for each request, so the replies carry the revision of that moment.
    const replies: Record<string, object> = {
      '/api/providers': PROVIDERS,
      '/api/revision': { revision },
      '/api/page': pageAt(revision),
    };
    const isRefused = route === '/api/page' && refusals > 0;
    if (isRefused) refusals -= 1;
    return Response.json(replies[route], { status: isRefused ? refusal : 200 });
  });
  await showsInTime('News 1');

  // A notice that came and went between two polls would be missed, so an observer collects every
  // text the alert has had.
  const notices = new Set<string>();
  const watch = new MutationObserver(() =>
    notices.add(page.querySelector('[role=alert]')?.textContent ?? ''),
  );
  watch.observe(page, { subtree: true, childList: true, characterData: true });
  revision = 2;
  refusals = 1;
  await showsInTime('News 2');
  // The 0 proves that the refusal was really used up, and the single empty text that no notice
  // ever showed.
  expect([refusals, ...notices]).toEqual([0, '']);
});

test('a list whose first reading fails late, when the page looks again already, says nothing of it', async () => {
  let refuse = () => {};
  let endLook = () => {};
  const refusal = new Promise<Response>((resolve) => {
    refuse = () => resolve(Response.json({}, { status: 409 }));
  });
  const look = new Promise<Response>((resolve) => {
    endLook = () => resolve(Response.json({ revision: 1 }));
  });
  // Only the first reading of a page gets the answer held back; once the array is empty, later
  // ones are answered at once.
  const pages = [refusal];
  const asked: string[] = [];
  showLibrary((route) => {
    asked.push(route);
    if (route === '/api/providers') return Response.json(PROVIDERS);
    if (route === '/api/revision') return look;
    return pages.shift() ?? Response.json(pageAt(1));
  });
  await expect.poll(() => asked).toContain('/api/page');
  await vi.advanceTimersByTimeAsync(3_000);
  expect(asked).toContain('/api/revision');
  // Now the first reading fails while the look for the revision is still open. A notice may show
  // until that look ends, but it must be gone once the rows are there.
  refuse();
  const notice = () => page.querySelector('[role=alert]')?.textContent;
  await expect.poll(notice).not.toBe('');
  endLook();
  await expect.poll(() => page.textContent).toContain('News 1');
  expect(notice()).toBe('');
});

// Here the first reading hangs while a later one brings the rows. Its late refusal must not end
// the regular looks, or the second revision would not appear.
test('a list whose first reading fails when a later one has brought the rows goes on following the library', async () => {
  let revision = 1;
  let refuse = () => {};
  const pages = [
    new Promise<Response>((resolve) => {
      refuse = () => resolve(Response.json({}, { status: 409 }));
    }),
  ];
  showLibrary((route) => {
    if (route === '/api/providers') return Response.json(PROVIDERS);
    if (route === '/api/revision') return Response.json({ revision });
    return pages.shift() ?? Response.json(pageAt(revision));
  });
  await showsInTime('News 1');
  refuse();
  revision = 2;
  await showsInTime('News 2');
});

// Both moves are asked for while the network stands still, so the second is chosen before the
// first is answered. From a, b, c the first gives b, a, c. The second has to go before b, the new
// first row, to give c, b, a; sent before a, the old first row, it would end as b, c, a.
test('of two rows that are sent to the start at once, the second comes to stand there', async () => {
  const keys = ['a', 'b', 'c'];
  let revision = 1;
  let answerAgain = () => {};
  let network = Promise.resolve();
  showLibrary(async (route, body) => {
    if (route === '/api/providers') return Response.json(PROVIDERS);
    // Every answer but that for the providers waits here, so the test can hold the network back
    // and let it go.
    await network;
    if (route === '/api/move') {
      const { targetKey, beforeKey } = JSON.parse(body);
      // The row is taken out first, and the index of the row it goes before is looked up only
      // then, as the removal may have shifted it.
      keys.splice(keys.indexOf(targetKey), 1);
      keys.splice(keys.indexOf(beforeKey), 0, targetKey);
      revision += 1;
    }
    const rows = keys.map((key) => ({ key, title: `Row ${key}` }));
    return Response.json({ revision, rows, total: 3, nextOffset: null });
  });
  await showsInTime('Row c');
  network = new Promise((resolve) => {
    answerAgain = resolve;
  });
  for (const key of ['b', 'c']) {
    page.querySelector<HTMLElement>(`[data-key=${key}] .handle`)?.click();
    const toStart = () => page.querySelector<HTMLElement>(`[data-key=${key}] .ends button`);
    await expect.poll(toStart).not.toBeNull();
    toStart()?.click();
  }
  answerAgain();
  // Each move raises the revision by one, so 3 means that both have arrived.
  await expect.poll(() => revision).toBe(3);
  expect(keys).toEqual(['c', 'b', 'a']);
});

/*
 * Renders the session panel in a browser, moves through it with remote keys and follows where the
 * focus lands. The native server is a fake: `askToPair` sends it a request as a browser would, and
 * the codes it answers with are collected to compare with the screen. The device is installed
 * before the panel and its stage are imported.
 */
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { afterEach, expect, test, vi } from 'vitest';
import { androidTv } from '../../../tests/androidTv';
import { installShellDevice } from '../../../tests/stage/installShellDevice';
import { LibraryToEdit } from '../../../tests/stage/LibraryToEdit';
import type { LibraryEditorEvent } from '../../native/libraryEditorModule';
import type { IPTVProfilesValue } from '../../state/contexts/contextValues';
import { LAN_EDITOR_LIMITS } from './lanEditorLimits';

const HOST = '192.168.1.20:8080';
let tellServer: (event: LibraryEditorEvent) => void;
const codes: string[] = [];
const stopped: string[] = [];

installShellDevice(androidTv(), {
  libraryEditorModule: {
    start: async () => ({ serverId: 'tv', baseUrl: `http://${HOST}` }),
    claimRequest: async () => true,
    respond: async (_serverId, _requestId, reply) => void codes.push(JSON.parse(reply?.body ?? '{}').code),
    stop: async (serverId) => void stopped.push(serverId),
    subscribe(run) {
      tellServer = run;
      return () => {};
    },
  },
});
const { EditorStage } = await import('../../../tests/stage/EditorStage');
const { IPTVProfilesContext } = await import('../../state/contexts/iptvContexts');
const { clock } = await import('../../native/clock');
const { pressRemoteKey } = await import('../../ui/ui');
const { LibraryEditorSessionTV } = await import('./LibraryEditorSessionTV');

let unmount = () => {};
afterEach(() => {
  unmount();
  vi.restoreAllMocks();
  // Emptied in place, because the fake server above holds on to these same arrays.
  codes.length = 0;
  stopped.length = 0;
});

const hasFocus = (name: string) => expect.poll(() => document.activeElement?.ariaLabel).toBe(name);
const shows = (text: string) => expect.poll(() => document.body.textContent).toContain(text);

function askToPair(digit: string): void {
  // The character has to be a hex digit, as 64 of them make a valid nonce. A different one stands
  // for a different browser.
  const body = JSON.stringify({ clientNonce: digit.repeat(64) });
  const headers = { host: HOST, origin: `http://${HOST}`, 'content-type': 'application/json' };
  const request = { serverId: 'tv', requestId: digit, method: 'POST', path: '/pair', headers, body };
  tellServer({ name: 'onLibraryEditorRequest', request });
}

test('each browser that asks finds the focus on Reject, and back closes the way for all', async () => {
  // The real function is kept before it is replaced; calling it through `clock` inside the mock
  // would call the mock itself.
  const { monotonicNow } = clock;
  let passed = 0;
  vi.spyOn(clock, 'monotonicNow').mockImplementation(() => monotonicNow() + passed);
  const onClose = vi.fn();
  const page = document.body.appendChild(document.createElement('div'));
  page.style.cssText = 'display: flex; width: 960px; height: 540px; position: relative';
  const root = createRoot(page);
  unmount = () => {
    root.unmount();
    page.remove();
  };
  const routes = [{ name: 'LibrarySort', component: () => <LibraryEditorSessionTV onClose={onClose} /> }];
  flushSync(() =>
    root.render(
      <IPTVProfilesContext value={{ profiles: [] } as Partial<IPTVProfilesValue> as IPTVProfilesValue}>
        <EditorStage library={new LibraryToEdit(3)} routes={routes} />
      </IPTVProfilesContext>,
    ),
  );
  await hasFocus('Start browser session');
  pressRemoteKey('Enter');
  await hasFocus('Stop and return');

  askToPair('a');
  await hasFocus('Reject');
  // Takes the focus away from Reject, so that finding it there later proves that it was moved for
  // the second request.
  pressRemoteKey('ArrowRight');
  await hasFocus('Approve');
  // The first request has lapsed when the next one comes, so the panel goes from one code to the other.
  passed = LAN_EDITOR_LIMITS.pairingMs;
  // The session drops a code at exactly `pairingMs` and only then takes another request; a moment
  // earlier this one would be told that it is busy.
  askToPair('b');
  // Waits for the second answer, so that `codes[1]` below is the code of the second browser.
  await expect.poll(() => codes).toHaveLength(2);
  await shows(codes[1]!);
  await hasFocus('Reject');

  pressRemoteKey('Escape');
  await expect.poll(() => onClose.mock.calls).toHaveLength(1);
  // The one entry shows that closing the panel stopped the server, and did so once.
  expect(stopped).toEqual(['tv']);
});

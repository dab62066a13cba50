import { StrictMode, useState } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { androidTv } from '../../../tests/androidTv';
import type { ProviderProfile } from '../../core/providerProfile';
import type { EpgRecord } from '../../library/epgTypes';
import type { HttpClient } from '../../native/httpClient';
import { installNativeModules } from '../../native/nativeModules';
import type { SqlEngine } from '../../native/sqlEngine';

const HOUR = 3_600_000;
const now = Date.now();

function guide(title: string): EpgRecord {
  return { one: [{ id: title, channelId: 'one', title, start: now - HOUR, end: now + HOUR }] };
}

test('screens see now and next of the guide that is loaded, and nothing of the one before', async () => {
  installNativeModules({
    deviceFacts: androidTv(),
    httpClient: {} as HttpClient,
    // A device whose database does not open: the guide in memory is all there is.
    sqlEngine: { deleteDatabase: () => Promise.reject(new Error('disk')) } as Partial<SqlEngine> as SqlEngine,
  });
  const { ALL_PROVIDERS_SCOPE } = await import('../../library/scoping/libraryScope');
  const { useIptvNowNextEpg } = await import('./useIptvNowNextEpg');

  const profile: ProviderProfile = { id: 'p', name: 'Home', type: 'm3u' };
  const shown: (string | undefined)[] = [];
  let setEpg!: (epg: EpgRecord) => void;
  let setProfiles!: (profiles: ProviderProfile[]) => void;

  // biome-ignore lint/correctness/noComponentHookFactories: the hook loads only once the device is installed.
  function StateRoot() {
    const [epg, replaceEpg] = useState(() => guide('News'));
    const [profiles, replaceProfiles] = useState([profile]);
    setEpg = replaceEpg;
    setProfiles = replaceProfiles;
    const nowNext = useIptvNowNextEpg({
      profiles,
      scope: ALL_PROVIDERS_SCOPE,
      sourceRevision: epg,
      fallbackEpg: epg,
    });
    shown.push(nowNext.one?.[0]?.title);
    return null;
  }

  const root = createRoot(document.createElement('div'));
  root.render(
    <StrictMode>
      <StateRoot />
    </StrictMode>,
  );
  await vi.waitFor(() => expect(shown.at(-1)).toBe('News'));
  shown.length = 0;
  setEpg(guide('Film'));
  await vi.waitFor(() => expect(shown.at(-1)).toBe('Film'));
  // The old programmes must not stand beside the new guide.
  expect(shown).not.toContain('News');

  shown.length = 0;
  setProfiles([{ ...profile, providerInfo: { channelsCount: 2 } }]);
  await vi.waitFor(() => expect(shown).not.toEqual([]));
  // Every load of the library brings new account facts: the guide is the same.
  expect(new Set(shown)).toEqual(new Set(['Film']));
  root.unmount();
});

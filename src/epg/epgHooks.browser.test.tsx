import { StrictMode, useRef, useState } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { androidTv } from '../../tests/androidTv';
import type { ProviderProfile } from '../core/providerProfile';
import type { EpgRecord } from '../library/epgTypes';
import type { HttpClient } from '../native/httpClient';
import type { KeyValueStore } from '../native/keyValueStore';
import { installNativeModules } from '../native/nativeModules';
import type { SqlEngine } from '../native/sqlEngine';

const HOUR = 3_600_000;
const now = Date.now();

function guide(title: string): EpgRecord {
  return { one: [{ id: title, channelId: 'one', title, start: now - HOUR, end: now + HOUR }] };
}

test('one controller serves its owner for life, and screens see now and next of what is loaded', async () => {
  const stored = new Map<string, string>();
  const keyValueStore: Partial<KeyValueStore> = {
    getMany: async () => ({}),
    setItem: async (key, text) => void stored.set(key, text),
  };
  installNativeModules({
    deviceFacts: androidTv(),
    httpClient: {} as HttpClient,
    keyValueStore: keyValueStore as KeyValueStore,
    // A device whose database does not open: the guide in memory is all there is.
    sqlEngine: { deleteDatabase: () => Promise.reject(new Error('disk')) } as Partial<SqlEngine> as SqlEngine,
  });
  const { ALL_PROVIDERS_SCOPE } = await import('../library/scoping/libraryScope');
  const { useIptvEpgController } = await import('./controller/useIptvEpgController');
  const { useIptvNowNextEpg } = await import('./nowNext/useIptvNowNextEpg');

  const profile: ProviderProfile = { id: 'p', name: 'Home', type: 'm3u' };
  const profiles = [profile];
  const noUrls: string[] = [];
  const shown: (string | undefined)[] = [];
  let controller!: ReturnType<typeof useIptvEpgController>;
  let setEpg!: (epg: EpgRecord) => void;

  // biome-ignore lint/correctness/noComponentHookFactories: the hooks load only once the device is installed.
  function StateRoot() {
    const [epg, replaceEpg] = useState(() => guide('News'));
    setEpg = replaceEpg;
    const idle = useRef(false);
    controller = useIptvEpgController({
      epg,
      setEpg: replaceEpg,
      currentProfileRef: useRef(profile),
      profilesRef: useRef(profiles),
      profileEpgsRef: useRef<ReadonlyMap<string, EpgRecord>>(new Map()),
      setProfileEpgs: () => {},
      isLoadInFlightRef: idle,
      profileLoadInFlightRef: idle,
      globalAdditionalEpgUrls: noUrls,
      setLibraryLoadStatus: () => {},
    });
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
  const first = controller;
  setEpg(guide('Film'));
  await vi.waitFor(() => expect(shown.at(-1)).toBe('Film'));
  // The old programmes must not stand beside the new guide.
  expect(shown).not.toContain('News');

  expect(controller).toBe(first);
  const onResult = vi.fn();
  await controller.loadEPG(false, { onResult });
  expect(onResult).toHaveBeenCalledWith({ status: 'unchanged', reason: 'no-source' });
  expect([...stored.keys()]).toEqual(['epg_refresh_status_p']);
  root.unmount();
});

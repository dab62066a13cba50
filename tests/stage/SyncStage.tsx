import { type ReactNode, useSyncExternalStore } from 'react';
import type { ProviderProfile } from '../../src/core/providerProfile';
import { ThemeProvider } from '../../src/core/theme/ThemeProvider';
import type { IPTVProfilesValue } from '../../src/state/contexts/contextValues';
import { IPTVProfilesContext } from '../../src/state/contexts/iptvContexts';
import type { ScriptedProviderSync } from './ScriptedProviderSync';

interface SyncStageProps {
  sync: ScriptedProviderSync;
  profiles?: readonly ProviderProfile[];
  children: ReactNode;
}

/** For tests: what shows provider sync, and the providers of this device. */
export function SyncStage({ sync, profiles = [], children }: SyncStageProps) {
  const facts = useSyncExternalStore(sync.published.subscribe, sync.published.get);
  const value = { profiles, ...facts, ...sync.operations } as Partial<IPTVProfilesValue>;
  return (
    <ThemeProvider>
      <IPTVProfilesContext value={value as IPTVProfilesValue}>{children}</IPTVProfilesContext>
    </ThemeProvider>
  );
}

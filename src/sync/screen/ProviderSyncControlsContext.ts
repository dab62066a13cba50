import { createContext, useContext } from 'react';
import type { ProviderSyncControls } from './focus/useProviderSyncFocus';

const ControlsContext = createContext<ProviderSyncControls | null>(null);
export const ProviderSyncControlsProvider = ControlsContext.Provider;

/** What ties a control to the others on the sync screen. */
export function useProviderSyncControls(): ProviderSyncControls {
  const controls = useContext(ControlsContext);
  if (!controls) throw new Error('Controls of provider sync belong into its screen');
  return controls;
}

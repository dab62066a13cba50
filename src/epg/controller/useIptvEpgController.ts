import { useEffect, useRef, useState } from 'react';
import type { ProviderProfile } from '../../core/providerProfile';
import type { EpgRecord } from '../../library/epgTypes';
import { EpgController, type EpgControllerServices } from './EpgController';

interface Ref<T> {
  readonly current: T;
}

export interface EpgControllerOptions extends Pick<EpgControllerServices, 'setEpg' | 'setLibraryLoadStatus'> {
  /** The guide on screen. */
  epg: EpgRecord;
  currentProfileRef: Ref<ProviderProfile | null | undefined>;
  profilesRef: Ref<readonly ProviderProfile[]>;
  /** Written together with `setProfileEpgs`. */
  profileEpgsRef: { current: ReadonlyMap<string, EpgRecord> };
  setProfileEpgs(epgs: ReadonlyMap<string, EpgRecord>): void;
  isLoadInFlightRef: Ref<boolean>;
  profileLoadInFlightRef: Ref<boolean>;
  globalAdditionalEpgUrls: readonly string[];
}

/** The latest options count, also for loads that began under earlier ones. */
function createController(options: Ref<EpgControllerOptions>): EpgController {
  return new EpgController({
    getProfiles: () => options.current.profilesRef.current,
    getCurrentProfile: () => options.current.currentProfileRef.current,
    getEpg: () => options.current.epg,
    setEpg: (epg) => options.current.setEpg(epg),
    getProfileEpgs: () => options.current.profileEpgsRef.current,
    setProfileEpgs: (epgs) => {
      options.current.profileEpgsRef.current = epgs;
      options.current.setProfileEpgs(epgs);
    },
    getGlobalAdditionalEpgUrls: () => options.current.globalAdditionalEpgUrls,
    isLibraryLoading: () =>
      options.current.isLoadInFlightRef.current || options.current.profileLoadInFlightRef.current,
    setLibraryLoadStatus: (update) => options.current.setLibraryLoadStatus(update),
  });
}

/** The same controller for as long as its owner lives. */
export function useIptvEpgController(options: EpgControllerOptions): EpgController {
  const latestOptions = useRef(options);
  latestOptions.current = options;
  const [controller] = useState(() => createController(latestOptions));
  useEffect(() => () => controller.stop(), [controller]);
  return controller;
}

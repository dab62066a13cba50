import { useMemo, useState, useSyncExternalStore } from 'react';
import type { LibraryCustomizationTarget } from '../../library/customization/customizationTypes';
import { ParentalController } from './ParentalController';

/** `protectLibraryTarget` must stay the same for the life of the caller. */
export function useIptvParentalController({
  protectLibraryTarget,
}: {
  protectLibraryTarget(target: LibraryCustomizationTarget): Promise<void>;
}) {
  const [controller] = useState(() => new ParentalController(protectLibraryTarget));
  const published = useSyncExternalStore(controller.published.subscribe, controller.published.get);
  return useMemo(() => ({ ...controller, ...published }), [controller, published]);
}

import type { ProviderProfile } from '../core/providerProfile';
import type { MaterialIconName } from '../ui/ui';

export const DEFAULT_PROVIDER_ICON = 'dns';

/** Some profiles name their icon with "_" where the font has "-". */
export const getProviderIcon = ({ icon }: ProviderProfile) =>
  (icon || DEFAULT_PROVIDER_ICON).replace('_', '-') as MaterialIconName;

import { inputOfProfile, type ProviderInput } from '../../browse/providerFields/providerInput';
import { DEFAULT_PROVIDER_ICON } from '../../browse/providerIcon';
import type { ProviderProfile, ProviderType } from '../../core/providerProfile';
import { requiresLocalProviderCredentials } from '../../providers/profileCredentials';

/** What is typed and chosen. Fields that the chosen kind does not show keep their text. */
export interface ProviderForm extends ProviderInput {
  type: ProviderType;
  guideUrl: string;
  icon: string;
  /** The saved profile that is completed; `null` while a new one is added. */
  editedId: string | null;
  /** It has a login, which the provider does not accept. */
  isRefused: boolean;
}

export const PROVIDER_ICONS = [
  'tv',
  'movie',
  'star',
  'public',
  'dns',
  'live-tv',
  'sports-soccer',
  'music-note',
  'child-care',
  'business',
] as const;

export const EMPTY_FORM: ProviderForm = {
  type: 'xtream',
  name: '',
  url: '',
  username: '',
  password: '',
  macAddress: '',
  guideUrl: '',
  syncPriority: 'normal',
  icon: DEFAULT_PROVIDER_ICON,
  editedId: null,
  isRefused: false,
};

/** The form for a profile whose login is missing on this device, or refused. A password is always typed anew. */
export function formOfProfile(profile: ProviderProfile): ProviderForm {
  const { id, type, icon, epgUrl } = profile;
  const isKnownIcon = PROVIDER_ICONS.some((known) => known === icon);
  return {
    ...inputOfProfile(profile),
    password: '',
    type,
    guideUrl: epgUrl ?? '',
    icon: icon && isKnownIcon ? icon : DEFAULT_PROVIDER_ICON,
    editedId: id,
    isRefused: !requiresLocalProviderCredentials(profile),
  };
}

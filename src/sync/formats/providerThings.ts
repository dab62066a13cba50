import { loginOf, signatureOfLogin } from '../../core/profiles/sameProvider';
import type { ProviderProfile } from '../../core/providerProfile';
import type { ProviderSyncSource } from './ProviderSyncSource';

/** What people set of a provider, each on its own. */
type Aspect = 'name' | 'icon' | 'syncPriority' | 'login' | 'epgUrl' | 'guide';

/** Holds the login in clear. */
export const providerThing = (providerId: string | undefined, aspect: Aspect, value: unknown): string =>
  JSON.stringify([providerId, aspect, value]);

/** The forms in which devices have noted it: earlier versions did so as people had typed it. */
export const notedLogins = (profile: ProviderProfile): string[] => [
  loginOf(profile),
  signatureOfLogin(profile),
];

export function* thingsOfProvider(profile: ProviderProfile, login = loginOf(profile)): Generator<string> {
  const { id, name, icon, syncPriority, epgUrl, additionalEpgUrls = [] } = profile;
  yield providerThing(id, 'name', name);
  yield providerThing(id, 'login', login);
  if (icon !== undefined) yield providerThing(id, 'icon', icon);
  if (syncPriority !== undefined) yield providerThing(id, 'syncPriority', syncPriority);
  if (epgUrl !== undefined) yield providerThing(id, 'epgUrl', epgUrl);
  for (const guide of additionalEpgUrls) yield providerThing(id, 'guide', guide);
}

/** Of the guides for all providers. */
export const thingsOfGuides = ({
  globalAdditionalEpgUrls = [],
}: Pick<ProviderSyncSource, 'globalAdditionalEpgUrls'>): string[] =>
  globalAdditionalEpgUrls.map((guide) => providerThing(undefined, 'guide', guide));

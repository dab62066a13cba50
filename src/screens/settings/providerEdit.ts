import type { ProviderFault } from '../../browse/providerFields/providerFault';
import {
  findGuideFault,
  findInputFault,
  inputOfProfile,
  type ProviderInput,
} from '../../browse/providerFields/providerInput';
import { hasProviderStreamSourceChanged } from '../../core/profiles/providerSourceSignature';
import { getProviderPrimaryEpgUrl, withPrimaryEpgUrl } from '../../core/providerAddresses/epgSourceUrls';
import type { ProviderProfile } from '../../core/providerProfile';
import { checkAccount, findRefusal } from '../../providers/checkAccount';
import { readStalkerSource, stalkerSourceFault } from '../../providers/stalker/readStalkerSource';

/** What is typed in the editor of a provider. */
export interface ProviderEditDraft extends ProviderInput {
  epgUrl: string;
}

export const createProviderEditDraft = (profile: ProviderProfile): ProviderEditDraft => ({
  ...inputOfProfile(profile),
  epgUrl: getProviderPrimaryEpgUrl(profile) ?? '',
});

export function isProviderEditDraftChanged(profile: ProviderProfile, draft: ProviderEditDraft): boolean {
  return JSON.stringify(createProviderEditDraft(profile)) !== JSON.stringify(draft);
}

type EditedProfile = { profile: ProviderProfile } | { fault: ProviderFault };

/** The edited profile, or the first thing that is wrong with it. Whoever has accounts is asked about the login. */
export async function readProviderEdit(
  profile: ProviderProfile,
  draft: ProviderEditDraft,
): Promise<EditedProfile> {
  const fault = findInputFault(profile.type, draft);
  if (fault) return { fault };
  let edited: ProviderProfile = { ...profile, name: draft.name.trim(), url: draft.url.trim() };
  if (profile.type === 'xtream') {
    const { username, password, syncPriority } = draft;
    edited = { ...edited, username: username.trim(), password: password.trim(), syncPriority };
  }
  if (profile.type === 'stalker') {
    const { portalEndpoint: _, ...rest } = edited;
    try {
      edited = { ...rest, ...readStalkerSource(draft, profile) };
    } catch (error) {
      return { fault: stalkerSourceFault(error) };
    }
    const refusal = await checkAccount(edited);
    if (refusal) return { fault: refusal };
  }
  const guideFault = findGuideFault(draft.epgUrl);
  if (guideFault) return { fault: guideFault };
  // An account that has run out keeps its login, and can still get another name.
  const hasNewLogin = profile.type === 'xtream' && hasProviderStreamSourceChanged(profile, edited);
  const refusal = hasNewLogin && (await findRefusal(edited));
  if (refusal) return { fault: refusal };
  const guide = draft.epgUrl.trim();
  if (isDefaultGuide(guide, profile, edited)) return { profile: withPrimaryEpgUrl(edited, undefined) };
  const isAsItWas = guide === getProviderPrimaryEpgUrl(profile);
  const present = isAsItWas ? guideOfMovedList(guide, profile.url, edited.url) : guide;
  return { profile: withPrimaryEpgUrl(edited, present) };
}

/** The field shows the server's own guide, whose address holds the login: with a new login it would be out of date. */
function isDefaultGuide(guide: string, ...profiles: ProviderProfile[]): boolean {
  return profiles.some(
    (profile) => getProviderPrimaryEpgUrl(withPrimaryEpgUrl(profile, undefined)) === guide,
  );
}

/** Of a playlist whose own server gives the guide as well: people change its first address, and forget the second. */
function guideOfMovedList(guide: string, before = '', after = ''): string {
  const [address, former, next] = [guide, before, after].map((text) => URL.parse(text));
  if (!address || !former || !next || before === after || address.origin !== former.origin) return guide;
  address.protocol = next.protocol;
  address.host = next.host;
  // Without a port of its own it would keep the former one.
  address.port = next.port;
  for (const [name, value] of former.searchParams) {
    const login = next.searchParams.get(name);
    if (login !== null && address.searchParams.get(name) === value) address.searchParams.set(name, login);
  }
  return address.href;
}

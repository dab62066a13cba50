import type { TranslationKey } from '../../core/i18n/resources';
import {
  normalizeMacAddress,
  normalizeStalkerEndpointUrl,
  normalizeStalkerPortalUrl,
} from '../../core/providerAddresses/stalkerAddresses';
import type { ProviderProfile } from '../../core/providerProfile';
import { cryptoService } from '../../native/crypto';
import {
  createStalkerCredentials,
  normalizeStalkerCredentials,
} from '../../providers/stalker/stalkerCredentials';
import { isSameStalkerSource } from '../../providers/stalker/stalkerSource';
import type { ProviderForm } from './providerForm';

type FormFault = { fault: TranslationKey };

const isWebAddress = (text: string) => /^https?:\/\//i.test(text);

function findFault({ type, name, url, username, password, guideUrl }: ProviderForm): TranslationKey | null {
  const guide = guideUrl.trim();
  if (!name || !url.trim()) return 'welcome.errorRequired';
  if (!isWebAddress(url.trim())) return 'welcome.errorUrlScheme';
  if (type === 'm3u' && guide && !isWebAddress(guide)) return 'welcome.errorEpgScheme';
  if (type === 'xtream' && !(username && password)) return 'welcome.errorXtreamCreds';
  return null;
}

/** A portal knows the device by its identity, so a profile keeps its own as long as it speaks to the same portal. */
function readStalkerFields(form: ProviderForm, edited?: ProviderProfile): Partial<ProviderProfile> {
  const typed = form.url.trim();
  const url = normalizeStalkerPortalUrl(typed);
  const portalEndpoint = /\.php(?=[?#]|$)/i.test(typed) ? normalizeStalkerEndpointUrl(typed) : undefined;
  const mac = normalizeMacAddress(form.macAddress);
  const before = edited?.type === 'stalker' ? edited : undefined;
  const existing = normalizeStalkerCredentials(before);
  const isSameDevice =
    before && existing?.macAddress === mac && isSameStalkerSource(before, { ...before, url, portalEndpoint });
  const identity = existing && isSameDevice ? existing : createStalkerCredentials(mac);
  const { macAddress, deviceId, deviceId2, serialNumber } = identity;
  const epgUrl = form.guideUrl.trim() || before?.epgUrl;
  return {
    url,
    macAddress,
    deviceId,
    deviceId2,
    serialNumber,
    ...(portalEndpoint && { portalEndpoint }),
    ...(epgUrl && { epgUrl }),
    ...(before?.additionalEpgUrls && { additionalEpgUrls: before.additionalEpgUrls }),
  };
}

function readFieldsOfKind(form: ProviderForm, edited?: ProviderProfile): Partial<ProviderProfile> {
  const { type, username, password, syncPriority } = form;
  const epgUrl = form.guideUrl.trim();
  if (type === 'stalker') return readStalkerFields(form, edited);
  if (type === 'xtream') return { username, password, syncPriority };
  return type === 'm3u' && epgUrl ? { epgUrl } : {};
}

/** The profile that the form describes, or the first thing that is wrong with it. */
export function readProviderForm(
  form: ProviderForm,
  edited?: ProviderProfile,
): { profile: ProviderProfile } | FormFault {
  const fault = findFault(form);
  if (fault) return { fault };
  const { name, type, icon, editedId } = form;
  const id = editedId ?? cryptoService.randomUUID();
  try {
    const fields = readFieldsOfKind(form, edited);
    return { profile: { id, name, type, url: form.url.trim(), icon, ...fields } };
  } catch (error) {
    const isAddress = error instanceof Error && error.message.startsWith('invalid-portal');
    return { fault: isAddress ? 'stalker.invalidPortalUrl' : 'stalker.invalidMac' };
  }
}

import { findGuideFault, findInputFault } from '../../browse/providerFields/providerInput';
import type { TranslationKey } from '../../core/i18n/resources';
import type { ProviderProfile } from '../../core/providerProfile';
import { cryptoService } from '../../native/crypto';
import { readStalkerSource, stalkerSourceFault } from '../../providers/stalker/readStalkerSource';
import type { ProviderForm } from './providerForm';

type FormFault = { fault: TranslationKey };

function readStalkerFields(form: ProviderForm, edited?: ProviderProfile): Partial<ProviderProfile> {
  const before = edited?.type === 'stalker' ? edited : undefined;
  const epgUrl = form.guideUrl.trim() || before?.epgUrl;
  return {
    ...readStalkerSource(form, before),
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
  const { name, type, icon, editedId } = form;
  const fault = findInputFault(type, form) ?? (type === 'm3u' ? findGuideFault(form.guideUrl) : null);
  if (fault) return { fault };
  const id = editedId ?? cryptoService.randomUUID();
  try {
    const fields = readFieldsOfKind(form, edited);
    return { profile: { id, name, type, url: form.url.trim(), icon, ...fields } };
  } catch (error) {
    return { fault: stalkerSourceFault(error) };
  }
}

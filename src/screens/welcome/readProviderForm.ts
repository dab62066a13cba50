import { findGuideFault, findInputFault } from '../../browse/providerFields/providerInput';
import type { TranslationKey } from '../../core/i18n/resources';
import { buildXtreamXmltvUrl } from '../../core/providerAddresses/epgSourceUrls';
import type { ProviderProfile } from '../../core/providerProfile';
import { cryptoService } from '../../native/crypto';
import { readStalkerSource, stalkerSourceFault } from '../../providers/stalker/readStalkerSource';
import type { ProviderForm } from './providerForm';

type FormFault = { fault: TranslationKey };

function readFieldsOfKind(form: ProviderForm, edited?: ProviderProfile): Partial<ProviderProfile> {
  const { type, username, password, syncPriority } = form;
  if (type === 'xtream') return { username, password, syncPriority };
  const epgUrl = type === 'linkvane' ? '' : form.guideUrl.trim();
  return { ...(type === 'stalker' && readStalkerSource(form, edited)), ...(epgUrl && { epgUrl }) };
}

/** The guides that people have given to the provider in the settings: the form does not show them. */
function keptGuides(edited?: ProviderProfile): Partial<ProviderProfile> {
  if (!edited) return {};
  const { type, epgUrl, additionalEpgUrls } = edited;
  // A playlist's is typed here, and the server's own holds the former login.
  const isKept = epgUrl && type !== 'm3u' && epgUrl !== buildXtreamXmltvUrl(edited);
  return { ...(isKept && { epgUrl }), ...(additionalEpgUrls && { additionalEpgUrls }) };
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
    return { profile: { id, name, type, url: form.url.trim(), icon, ...keptGuides(edited), ...fields } };
  } catch (error) {
    return { fault: stalkerSourceFault(error) };
  }
}

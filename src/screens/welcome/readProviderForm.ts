import type { TranslationKey } from '../../core/i18n/resources';
import type { ProviderProfile } from '../../core/providerProfile';
import { cryptoService } from '../../native/crypto';
import { readStalkerSource, stalkerSourceFault } from '../../providers/stalker/readStalkerSource';
import type { ProviderForm } from './providerForm';

type FormFault = { fault: TranslationKey };

const isEmpty = (text: string) => text.trim() === '';
const isWebAddress = (text: string) => /^https?:\/\//i.test(text);

function findFault({ type, name, url, username, password, guideUrl }: ProviderForm): TranslationKey | null {
  const guide = guideUrl.trim();
  // Sync takes no list with a nameless provider in it.
  if (isEmpty(name) || isEmpty(url)) return 'welcome.errorRequired';
  if (!isWebAddress(url.trim())) return 'welcome.errorUrlScheme';
  if (type === 'm3u' && guide && !isWebAddress(guide)) return 'welcome.errorEpgScheme';
  if (type === 'xtream' && (isEmpty(username) || isEmpty(password))) return 'welcome.errorXtreamCreds';
  return null;
}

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
  const fault = findFault(form);
  if (fault) return { fault };
  const { name, type, icon, editedId } = form;
  const id = editedId ?? cryptoService.randomUUID();
  try {
    const fields = readFieldsOfKind(form, edited);
    return { profile: { id, name, type, url: form.url.trim(), icon, ...fields } };
  } catch (error) {
    return { fault: stalkerSourceFault(error) };
  }
}

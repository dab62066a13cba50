import { useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { type ProviderFault, providerFaultText } from '../../browse/providerFields/providerFault';
import type { ProviderProfile } from '../../core/providerProfile';
import { useIPTVProfiles } from '../../state';
import { showAlert } from '../../ui/ui';
import {
  createProviderEditDraft,
  isProviderEditDraftChanged,
  type ProviderEditDraft,
  readProviderEdit,
} from './providerEdit';

export interface ProviderEdit {
  draft: ProviderEditDraft;
  canSave: boolean;
  /** The provider is being asked whether it accepts the login. */
  isChecking: boolean;
  /** Why it was not saved as it stands. */
  fault?: ProviderFault;
  change(changed: Partial<ProviderEditDraft>): void;
  reset(): void;
  save(): void;
}

interface DraftCheck {
  draft: ProviderEditDraft;
  isRunning: boolean;
  fault?: ProviderFault;
}

const isSameDraft = (a: ProviderEditDraft | undefined, b: ProviderEditDraft) =>
  JSON.stringify(a) === JSON.stringify(b);

/** What is typed in the editors of all providers; it stays while people look at other settings. */
export function useProviderEdits(): (profile: ProviderProfile) => ProviderEdit {
  const { t } = useTranslation();
  const { editProfile } = useIPTVProfiles();
  // Only what was typed: a copy of the rest would undo what a sync brings meanwhile.
  const [typed, setTyped] = useState<ReadonlyMap<string, Partial<ProviderEditDraft>>>(new Map());
  const [checks, setChecks] = useState<ReadonlyMap<string, DraftCheck>>(new Map());
  /** The newest save of each provider. It lasts as long as the provider is loaded again, which can take minutes. */
  const saving = useRef(new Map<string, ProviderEditDraft>());

  /** What was typed since is kept. */
  const forget = (id: string, draft: ProviderEditDraft) =>
    setTyped((known) => {
      const isNewer = ([name, text]: [string, unknown]) => text !== draft[name as keyof ProviderEditDraft];
      return new Map(known).set(id, Object.fromEntries(Object.entries(known.get(id) ?? {}).filter(isNewer)));
    });

  async function save(profile: ProviderProfile, draft: ProviderEditDraft): Promise<void> {
    const { id } = profile;
    // An impatient press, not another edit.
    if (isSameDraft(saving.current.get(id), draft)) return;
    saving.current.set(id, draft);
    const isNewest = () => saving.current.get(id) === draft;
    const tell = (isRunning: boolean, fault?: ProviderFault) =>
      isNewest() && setChecks((known) => new Map(known).set(id, { draft, isRunning, fault }));
    const end = (title: string, message: string) => {
      if (!isNewest()) return;
      saving.current.delete(id);
      showAlert(title, message);
    };
    try {
      tell(true);
      const result = await readProviderEdit(profile, draft);
      tell(false, 'fault' in result ? result.fault : undefined);
      if ('fault' in result)
        return end(t('settings.providerEdit.invalidTitle'), providerFaultText(t, result.fault));
      if (!isNewest()) return;
      const { refreshFailed } = await editProfile(result.profile);
      forget(id, draft);
      if (refreshFailed) end(t('error'), t('profileUpdateRefreshFailed'));
      else end(t('success'), t('settings.providerEdit.saved'));
    } catch (error) {
      end(t('error'), error instanceof Error ? error.message : t('unknownError'));
    }
  }

  return (profile) => {
    const { id } = profile;
    const draft = { ...createProviderEditDraft(profile), ...typed.get(id) };
    const check = checks.get(id);
    // What was said of one draft says nothing of the next.
    const { isRunning = false, fault } = (isSameDraft(check?.draft, draft) && check) || {};
    return {
      draft,
      isChecking: isRunning,
      fault,
      canSave: profile.credentialsRequired === true || isProviderEditDraftChanged(profile, draft),
      change: (changed) => setTyped((known) => new Map(known).set(id, { ...known.get(id), ...changed })),
      reset: () => setTyped((known) => new Map(known).set(id, {})),
      save: () => void save(profile, draft),
    };
  };
}

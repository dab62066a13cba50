import { useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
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
  change(changed: Partial<ProviderEditDraft>): void;
  reset(): void;
  save(): void;
}

/** What is typed in the editors of all providers; it stays while people look at other settings. */
export function useProviderEdits(): (profile: ProviderProfile) => ProviderEdit {
  const { t } = useTranslation();
  const { editProfile } = useIPTVProfiles();
  // Only what was typed: a copy of the rest would undo what a sync brings meanwhile.
  const [typed, setTyped] = useState<ReadonlyMap<string, Partial<ProviderEditDraft>>>(new Map());
  const saving = useRef(new Set<string>());

  const forget = (id: string) => setTyped((known) => new Map(known).set(id, {}));

  async function save(profile: ProviderProfile, draft: ProviderEditDraft): Promise<void> {
    const result = await readProviderEdit(profile, draft);
    if ('fault' in result) {
      showAlert(t('settings.providerEdit.invalidTitle'), t(result.fault));
      return;
    }
    try {
      const { refreshFailed } = await editProfile(result.profile);
      forget(profile.id);
      showAlert(
        t('success'),
        t(refreshFailed ? 'profileUpdateRefreshFailed' : 'settings.providerEdit.saved'),
      );
    } catch (error) {
      showAlert(t('error'), error instanceof Error ? error.message : t('unknownError'));
    }
  }

  return (profile) => {
    const { id } = profile;
    const draft = { ...createProviderEditDraft(profile), ...typed.get(id) };
    return {
      draft,
      canSave: profile.credentialsRequired === true || isProviderEditDraftChanged(profile, draft),
      change: (changed) => setTyped((known) => new Map(known).set(id, { ...known.get(id), ...changed })),
      reset: () => forget(id),
      save() {
        if (saving.current.has(id)) return;
        saving.current.add(id);
        void save(profile, draft).finally(() => saving.current.delete(id));
      },
    };
  };
}

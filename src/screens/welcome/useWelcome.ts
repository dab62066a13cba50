import { useRef, useState } from 'react';
import type { ProviderFault } from '../../browse/providerFields/providerFault';
import type { ProviderProfile } from '../../core/providerProfile';
import { checkAccount, findRefusal } from '../../providers/checkAccount';
import { requiresLocalProviderCredentials } from '../../providers/profileCredentials';
import type { IPTVProfilesValue } from '../../state/contexts/contextValues';
import { keyboard } from '../../ui/ui';
import { EMPTY_FORM, formOfProfile, type ProviderForm } from './providerForm';
import { readProviderForm } from './readProviderForm';

type ProfileActions = Pick<IPTVProfilesValue, 'profiles' | 'addProfile' | 'editProfile' | 'loadProfile'>;

/** Choosing a saved provider, and adding or completing one. Loading it is what leads on from this screen. */
export function useWelcome({ profiles, addProfile, editProfile, loadProfile }: ProfileActions) {
  const [form, setForm] = useState(EMPTY_FORM);
  const [isFormShown, setIsFormShown] = useState(false);
  const [isSubmitting, setIsSubmitting] = useState(false);
  const [fault, setFault] = useState<ProviderFault | null>(null);
  const isSaving = useRef(false);

  const change = (changed: Partial<ProviderForm>) => setForm((now) => ({ ...now, ...changed }));

  async function run(task: () => Promise<ProviderFault | null>): Promise<void> {
    setIsSubmitting(true);
    setFault(null);
    setFault(await task());
    setIsSubmitting(false);
  }

  async function save(profile: ProviderProfile, isEdit: boolean): Promise<ProviderFault | null> {
    const refusal = await checkAccount(profile);
    if (refusal) return refusal;
    try {
      await (isEdit ? editProfile(profile) : addProfile(profile));
      change({ editedId: null });
      await loadProfile(profile);
      return null;
    } catch {
      return 'welcome.errorAddFailed';
    }
  }

  async function submit(): Promise<void> {
    const { editedId } = form;
    const read = readProviderForm(
      form,
      profiles.find(({ id }) => id === editedId),
    );
    if ('fault' in read) return setFault(read.fault);
    if (isSaving.current) return;
    isSaving.current = true;
    // Closing the form meanwhile forgets the edited profile; it must not be added a second time.
    await run(() => save(read.profile, editedId !== null));
    isSaving.current = false;
  }

  /** What is said of the form is no news on the page before it, nor the other way round. */
  function showForm(isShown: boolean): void {
    setFault(null);
    setIsFormShown(isShown);
  }

  function openFormOf(profile: ProviderProfile): void {
    setForm(formOfProfile(profile));
    showForm(true);
  }

  async function select(profile: ProviderProfile): Promise<void> {
    if (requiresLocalProviderCredentials(profile)) {
      openFormOf(profile);
      return setFault('providerCredentialsRequired');
    }
    await run(async () => {
      const refusal = await (profile.type === 'xtream' ? checkAccount : findRefusal)(profile);
      // Nothing else on this screen could correct it.
      if (refusal && refusal !== 'connectionFailed') openFormOf(profile);
      if (refusal) return refusal;
      return loadProfile(profile).then(
        () => null,
        () => 'welcome.errorLoadFailed' as const,
      );
    });
  }

  function closeForm(): void {
    keyboard.hide();
    change({ editedId: null });
    showForm(false);
  }

  return {
    form,
    change,
    submit,
    select,
    isFormShown,
    openForm: () => showForm(true),
    closeForm,
    isSubmitting,
    fault,
  };
}

import { useTranslation } from 'react-i18next';
import { isTV } from '../../core/device/runtimePlatform';
import { getDefaultProviderUserAgent, normalizeProviderUserAgent } from '../../core/http/providerUserAgent';
import { useSettings } from '../../core/settings/SettingsProvider';
import { FocusableButton } from '../../tv/kit';
import { StyleSheet } from '../../ui/ui';
import { SettingsCard } from './SettingsCard';
import { SettingsField } from './SettingsField';

/** What is typed in place of a value; it ends with that value, whoever changes it. */
export interface UserAgentDraft {
  text: string;
  replaces: string;
}

interface UserAgentCardProps {
  draft: UserAgentDraft | null;
  onChangeDraft(draft: UserAgentDraft | null): void;
}

/** As what the app introduces itself to the servers of providers. */
export function UserAgentCard({ draft, onChangeDraft }: UserAgentCardProps) {
  const { t } = useTranslation();
  const { providerUserAgent, setProviderUserAgent } = useSettings();
  const initial = getDefaultProviderUserAgent();
  const text = draft?.replaces === providerUserAgent ? draft.text : providerUserAgent;
  const isChanged = normalizeProviderUserAgent(text) !== providerUserAgent;
  const set = (userAgent: string) => {
    onChangeDraft(null);
    void setProviderUserAgent(userAgent);
  };
  const title = t('settings.providerUserAgentTitle');
  return (
    <SettingsCard
      actions={
        <>
          <FocusableButton
            disabled={!isChanged && providerUserAgent === initial}
            label={t('settings.providerUserAgentReset')}
            onPress={() => set(initial)}
            style={styles.button}
            variant="ghost"
          />
          <FocusableButton
            disabled={!isChanged}
            label={t('save')}
            onPress={() => set(text)}
            style={styles.button}
            variant={isChanged ? 'primary' : 'ghost'}
          />
        </>
      }
      subtitle={t('settings.providerUserAgentSubtitle', { value: providerUserAgent })}
      title={title}
    >
      <SettingsField
        accessibilityLabel={title}
        onChangeText={(typed) => onChangeDraft({ text: typed, replaces: providerUserAgent })}
        placeholder={initial}
        value={text}
      />
    </SettingsCard>
  );
}

const styles = StyleSheet.create({ button: { minWidth: isTV ? 180 : 128 } });

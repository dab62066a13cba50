import { useTranslation } from 'react-i18next';
import { isTV } from '../../../core/device/runtimePlatform';
import type { TranslationKey } from '../../../core/i18n/resources';
import { usesUnencryptedHttpTransport } from '../../../core/providerAddresses/usesUnencryptedHttpTransport';
import type { ProviderType } from '../../../core/providerProfile';
import { colors } from '../../../core/theme/colors';
import { radii, spacing, typography } from '../../../core/theme/designTokens';
import { useTheme } from '../../../core/theme/ThemeProvider';
import { ShieldIcon } from '../../../native/icons/outlineIcons';
import { StyleSheet, Text, View } from '../../../native/ui';
import { SettingsTextInput } from '../../../tv/kit';
import { useTvFocusNodeRefs } from '../../../tv/surface/useTvFocusNodeRefs';
import type { SettingsTextInputProps } from '../../../tv/textInput/SettingsTextInput';
import { ChoiceTabs } from './ChoiceTabs';
import { FieldCaption } from './FieldCaption';
import type { ProviderForm } from './providerForm';

const URL_FIELDS: Record<ProviderType, { caption: TranslationKey; placeholder: string }> = {
  xtream: { caption: 'welcome.serverUrl', placeholder: 'http://example.com:8080' },
  m3u: { caption: 'welcome.m3uUrl', placeholder: 'https://...' },
  linkvane: { caption: 'welcome.linkvaneUrl', placeholder: 'https://...' },
  stalker: { caption: 'stalker.portalUrl', placeholder: 'https://...' },
};

const PRIORITIES = [
  { id: 'live', text: 'welcome.syncPriority.live' },
  { id: 'vod', text: 'welcome.syncPriority.movies' },
  { id: 'series', text: 'welcome.syncPriority.series' },
  { id: 'normal', text: 'welcome.syncPriority.normal' },
] as const;

/** Between these two the warning pushes its way in, and the buttons beside them would be nearer. */
const AROUND_WARNING = ['url', 'afterUrl'];

type FieldProps = Pick<
  SettingsTextInputProps,
  | 'value'
  | 'onChangeText'
  | 'placeholder'
  | 'accessibilityLabel'
  | 'keyboardType'
  | 'secureTextEntry'
  | 'autoCapitalize'
  | 'nextFocusUp'
  | 'nextFocusDown'
  | 'nextFocusRight'
  | 'tvFocusTargetRef'
  | 'hasTVPreferredFocus'
> & { caption: string };

function Field({ caption, ...field }: FieldProps) {
  const { accent } = useTheme();
  return (
    <View>
      <FieldCaption>{caption}</FieldCaption>
      <SettingsTextInput
        accessibilityLabel={caption}
        autoCapitalize="none"
        autoCorrect={false}
        {...field}
        backgroundColor={colors.sunken}
        borderColor={colors.border}
        focusedBorderColor={accent}
        placeholderTextColor={colors.textMuted}
        style={styles.field}
        surface="app"
        textColor={colors.text}
      />
    </View>
  );
}

interface ProviderFieldsProps {
  form: ProviderForm;
  change(changed: Partial<ProviderForm>): void;
  /** Takes the first field. */
  nameRef?: SettingsTextInputProps['tvFocusTargetRef'];
  /** Where the right key leads from the last fields. */
  submitTag?: number;
  /** The remote begins here. */
  takesFocus?: boolean;
}

/** What the chosen kind of provider asks for. */
export function ProviderFields({ form, change, nameRef, submitTag, takesFocus }: ProviderFieldsProps) {
  const { t } = useTranslation();
  const { type } = form;
  const url = URL_FIELDS[type];
  const isUrlLast = type === 'linkvane' || type === 'stalker';
  const { nodeByKey, refCallbacks } = useTvFocusNodeRefs(AROUND_WARNING, isTV);
  const afterUrl = { nextFocusUp: nodeByKey.get('url'), tvFocusTargetRef: refCallbacks.get('afterUrl') };
  return (
    <View style={styles.fields}>
      <Field
        autoCapitalize="sentences"
        caption={t('welcome.providerName')}
        hasTVPreferredFocus={takesFocus}
        onChangeText={(name) => change({ name })}
        placeholder={t('welcome.providerName')}
        tvFocusTargetRef={nameRef}
        value={form.name}
      />
      <Field
        accessibilityLabel={t(type === 'stalker' ? 'stalker.portalUrl' : 'welcome.serverUrl')}
        caption={t(url.caption)}
        keyboardType="url"
        nextFocusDown={nodeByKey.get('afterUrl')}
        nextFocusRight={isUrlLast ? submitTag : undefined}
        onChangeText={(text) => change({ url: text })}
        placeholder={url.placeholder}
        tvFocusTargetRef={refCallbacks.get('url')}
        value={form.url}
      />
      {usesUnencryptedHttpTransport(form.url, form.guideUrl) && <TransportWarning />}
      {type === 'xtream' && (
        <>
          <Field
            {...afterUrl}
            caption="Username"
            onChangeText={(username) => change({ username })}
            placeholder="Username"
            value={form.username}
          />
          <Field
            caption="Password"
            nextFocusRight={submitTag}
            onChangeText={(password) => change({ password })}
            placeholder="........"
            secureTextEntry
            value={form.password}
          />
          <View>
            <FieldCaption>{t('welcome.syncPriority')}</FieldCaption>
            <ChoiceTabs
              choices={PRIORITIES.map(({ id, text }) => ({ id, label: t(text) }))}
              chosen={form.syncPriority}
              columns={isTV ? 4 : 2}
              label={t('welcome.syncPriority')}
              onChoose={(syncPriority) => change({ syncPriority })}
              shrinks
            />
          </View>
        </>
      )}
      {type === 'stalker' && (
        <Field
          {...afterUrl}
          autoCapitalize="characters"
          caption={t('stalker.macAddress')}
          nextFocusRight={submitTag}
          onChangeText={(macAddress) => change({ macAddress })}
          placeholder="00:11:22:33:44:55"
          value={form.macAddress}
        />
      )}
      {type === 'm3u' && (
        <Field
          {...afterUrl}
          caption={t('welcome.epgUrlOptional')}
          keyboardType="url"
          nextFocusRight={submitTag}
          onChangeText={(guideUrl) => change({ guideUrl })}
          placeholder="https://..."
          value={form.guideUrl}
        />
      )}
    </View>
  );
}

function TransportWarning() {
  const { t } = useTranslation();
  return (
    <View accessibilityRole="alert" style={styles.warning}>
      <ShieldIcon color={colors.warning} size={16} style={styles.icon} />
      <Text style={styles.warningText}>{t('welcome.httpTransportWarning')}</Text>
    </View>
  );
}

const styles = StyleSheet.create({
  fields: { gap: spacing.md },
  field: {
    marginBottom: 0,
    paddingHorizontal: spacing.md,
    textAlign: 'left',
    fontSize: typography.subtitle.fontSize,
    ...(isTV && { minHeight: 46 }),
  },
  warning: {
    flexDirection: 'row',
    gap: spacing.sm,
    padding: spacing.md,
    borderRadius: radii.md,
    borderWidth: 1,
    borderColor: colors.warning,
    backgroundColor: colors.warningSoft,
  },
  icon: { flexShrink: 0, marginTop: 1 },
  warningText: { ...typography.caption, flexShrink: 1, color: colors.warning },
});

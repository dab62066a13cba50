/*
 * Draws the inputs that a kind of provider needs and links them for the remote. The tables at the
 * top say how the address is worded and which fields follow it; `column` puts these in order, and
 * `linksOf` and `inColumn` derive each field's neighbours and ref from it. `Field` gives the text
 * inputs one look. All values live in `form`, so a field that disappears with a change of kind
 * takes no text with it.
 */
import { useTranslation } from 'react-i18next';
import { ChoiceTabs } from '../../browse/ChoiceTabs';
import { FieldCaption } from '../../browse/FieldCaption';
import { isTV } from '../../core/device/runtimePlatform';
import type { TranslationKey } from '../../core/i18n/resources';
import { usesUnencryptedHttpTransport } from '../../core/providerAddresses/usesUnencryptedHttpTransport';
import type { ProviderType } from '../../core/providerProfile';
import { colors } from '../../core/theme/colors';
import { radii, spacing, typography } from '../../core/theme/designTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import { SettingsTextInput } from '../../tv/kit';
import type { useTvFocusNodeRefs } from '../../tv/surface/useTvFocusNodeRefs';
import type { SettingsTextInputProps } from '../../tv/textInput/SettingsTextInput';
import { ShieldIcon } from '../../ui/icons/outlineIcons';
import { StyleSheet, Text, View } from '../../ui/ui';
import type { ProviderForm } from './providerForm';

/**
 * A `Record` over `ProviderType`, so a new kind does not compile until it has an entry here.
 */
const URL_FIELDS: Record<ProviderType, { caption: TranslationKey; placeholder: string }> = {
  xtream: { caption: 'welcome.serverUrl', placeholder: 'http://example.com:8080' },
  m3u: { caption: 'welcome.m3uUrl', placeholder: 'https://...' },
  linkvane: { caption: 'welcome.linkvaneUrl', placeholder: 'https://...' },
  stalker: { caption: 'stalker.portalUrl', placeholder: 'https://...' },
};

/**
 * The ids are what the form stores, the texts are translated on render. They differ in one place:
 * `vod` is shown as movies.
 */
const PRIORITIES = [
  { id: 'live', text: 'welcome.syncPriority.live' },
  { id: 'vod', text: 'welcome.syncPriority.movies' },
  { id: 'series', text: 'welcome.syncPriority.series' },
  { id: 'normal', text: 'welcome.syncPriority.normal' },
] as const;

/** What stands one below the other for each kind, after its name and address. */
const FURTHER_FIELDS: Record<ProviderType, readonly (keyof ProviderForm)[]> = {
  xtream: ['username', 'password', 'syncPriority'],
  m3u: ['guideUrl'],
  linkvane: [],
  stalker: ['macAddress'],
};

/** All that the remote is led to by name. */
export const FORM_TARGETS = ['type', 'name', 'url', ...Object.values(FURTHER_FIELDS).flat(), 'submit'];

/**
 * Lists what a caller may set. Colours, style and surface are missing on purpose of type: `Field`
 * fixes them itself.
 */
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
  | 'onFocus'
> & { caption: string };

/**
 * What stands before the spread is a default that a caller can replace: the name asks for
 * `sentences`, and the address brings its own spoken label. What stands after it holds for every
 * field. Kept at module level, since a component created during render would be remounted each
 * time and lose the focus.
 */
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
  /** The elements named in `FORM_TARGETS`. */
  targets: Pick<ReturnType<typeof useTvFocusNodeRefs>, 'nodeByKey' | 'refCallbacks'>;
  /**
   * Lets the form scroll back to its titles when the name is the topmost control.
   */
  onNameFocus?(): void;
}

/** What the chosen kind of provider asks for. */
export function ProviderFields({ form, change, targets, onNameFocus }: ProviderFieldsProps) {
  const { t } = useTranslation();
  const { type } = form;
  const isAdding = form.editedId === null;
  const url = URL_FIELDS[type];
  // Holds for `stalker` too, although `macAddress` follows the address there. It decides just one
  // thing: whether right leads from the address to the button.
  const isUrlLast = type === 'linkvane' || type === 'stalker';
  const { nodeByKey, refCallbacks } = targets;
  const submitTag = nodeByKey.get('submit');
  // For a new `xtream` provider this gives type, name, url, username, password, syncPriority.
  // `password` at index 4 then links up to `username` and down to `syncPriority`. When editing,
  // `name` is at index 0 and has nothing above it, so its up link falls back to itself and the
  // focus stays. The order must match the fields rendered below.
  const column = [...(isAdding ? ['type'] : []), 'name', 'url', ...FURTHER_FIELDS[type]];
  // The icons and the button beside the fields are often nearer than the next field.
  const linksOf = (key: keyof ProviderForm) => ({
    nextFocusUp: nodeByKey.get(column[column.indexOf(key) - 1] ?? key),
    nextFocusDown: nodeByKey.get(column[column.indexOf(key) + 1] ?? ''),
  });
  // For text inputs, which take their ref as `tvFocusTargetRef`. The row of priorities uses
  // `linksOf` alone and passes its ref as `chosenRef`, so the remote lands on the chosen priority.
  const inColumn = (key: keyof ProviderForm) => ({
    ...linksOf(key),
    tvFocusTargetRef: refCallbacks.get(key),
  });
  // The name is preferred for focus only when editing; when adding, the kinds come first. The
  // warning checks both addresses, so an unencrypted guide address raises it as well. The four
  // priorities fill one row on a television and two rows of two elsewhere.
  return (
    <View style={styles.fields}>
      <Field
        {...inColumn('name')}
        autoCapitalize="sentences"
        caption={t('welcome.providerName')}
        hasTVPreferredFocus={!isAdding}
        onChangeText={(name) => change({ name })}
        onFocus={onNameFocus}
        placeholder={t('welcome.providerName')}
        value={form.name}
      />
      <Field
        {...inColumn('url')}
        accessibilityLabel={t(type === 'stalker' ? 'stalker.portalUrl' : 'welcome.serverUrl')}
        caption={t(url.caption)}
        keyboardType="url"
        nextFocusRight={isUrlLast ? submitTag : undefined}
        onChangeText={(text) => change({ url: text })}
        placeholder={url.placeholder}
        value={form.url}
      />
      {usesUnencryptedHttpTransport(form.url, form.guideUrl) && <TransportWarning />}
      {type === 'xtream' && (
        <>
          <Field
            {...inColumn('username')}
            caption="Username"
            onChangeText={(username) => change({ username })}
            placeholder="Username"
            value={form.username}
          />
          <Field
            {...inColumn('password')}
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
              {...linksOf('syncPriority')}
              chosenRef={refCallbacks.get('syncPriority')}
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
          {...inColumn('macAddress')}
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
          {...inColumn('guideUrl')}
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

/**
 * Has the alert role, so a screen reader can announce it when it appears while an address is being
 * typed.
 */
function TransportWarning() {
  const { t } = useTranslation();
  return (
    <View accessibilityRole="alert" style={styles.warning}>
      <ShieldIcon color={colors.warning} size={16} style={styles.icon} />
      <Text style={styles.warningText}>{t('welcome.httpTransportWarning')}</Text>
    </View>
  );
}

/**
 * Off television `isTV && …` is false, and spreading false adds nothing, so the minimum height
 * applies to televisions alone. `flexShrink: 1` lets the warning wrap beside its icon, which
 * itself must not shrink.
 */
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

/*
 * Lays out the inputs for the chosen kind of provider and spells out where the remote goes from
 * each of them. `column` is the order from top to bottom; `linksOf` turns it into up and down
 * links, and `inColumn` adds the ref that makes a field a target for its neighbours. The shared
 * `ProviderFields` draws the fields with the props in `own`, and the guide address is added below
 * them for `m3u`. Typed values are not kept here: they come from `form` and go back through
 * `change`.
 */
import { useTranslation } from 'react-i18next';
import { CaptionedField, type CaptionedFieldProps } from '../../browse/CaptionedField';
import { FieldWarning } from '../../browse/providerFields/FieldWarning';
import { FIELDS_OF_KIND, ProviderFields } from '../../browse/providerFields/ProviderFields';
import { isTV } from '../../core/device/runtimePlatform';
import { usesUnencryptedHttpTransport } from '../../core/providerAddresses/usesUnencryptedHttpTransport';
import { spacing, typography } from '../../core/theme/designTokens';
import type { useTvFocusNodeRefs } from '../../tv/tiles/useTvFocusNodeRefs';
import { StyleSheet, View } from '../../ui/ui';
import type { ProviderForm } from './providerForm';

/** All that the remote is led to by name. */
export const FORM_TARGETS = [
  ...new Set(['type', ...Object.values(FIELDS_OF_KIND).flat(), 'guideUrl', 'submit']),
];

/**
 * Stands outside the component so that its identity stays the same between renders; a new function
 * each time would make React remount the input and drop its focus. The style and surface come
 * after the spread, so callers cannot override them.
 */
const Field = (props: CaptionedFieldProps) => (
  <CaptionedField {...props} inputStyle={styles.input} surface="app" />
);

interface AddProviderFieldsProps {
  form: ProviderForm;
  /**
   * Takes only the keys that changed, not a whole form.
   */
  change(changed: Partial<ProviderForm>): void;
  /** The elements named in `FORM_TARGETS`. */
  targets: Pick<ReturnType<typeof useTvFocusNodeRefs>, 'nodeByKey' | 'refCallbacks'>;
  onNameFocus?(): void;
}

/** What the chosen kind of provider asks for, in a column of its own. */
export function AddProviderFields({ form, change, targets, onNameFocus }: AddProviderFieldsProps) {
  const { t } = useTranslation();
  const { type } = form;
  // An edited provider keeps its kind, so `type` is then left out of the column.
  const isAdding = form.editedId === null;
  const hasGuide = type === 'm3u';
  const { nodeByKey, refCallbacks } = targets;
  const submitTag = nodeByKey.get('submit');
  // Has to match the order on screen, or up and down would skip about. While an `m3u` provider is
  // added, it begins with `type` and ends with `guideUrl`.
  const column = [...(isAdding ? ['type'] : []), ...FIELDS_OF_KIND[type], ...(hasGuide ? ['guideUrl'] : [])];
  // The icons and the button beside the fields are often nearer than the next field.
  const linksOf = (key: keyof ProviderForm) => ({
    nextFocusUp: nodeByKey.get(column[column.indexOf(key) - 1] ?? key),
    nextFocusDown: nodeByKey.get(column[column.indexOf(key) + 1] ?? ''),
  });
  const inColumn = (key: keyof ProviderForm) => ({
    ...linksOf(key),
    tvFocusTargetRef: refCallbacks.get(key),
  });
  // The address warning looks at the guide address as well, so either one can raise it.
  // `syncPriority` is a row of choices rather than an input: its ref goes to the chosen one, which
  // is where the remote lands.
  return (
    <View style={styles.fields}>
      <ProviderFields
        change={change}
        Field={Field}
        input={form}
        own={{
          name: {
            ...inColumn('name'),
            autoCapitalize: 'sentences',
            hasTVPreferredFocus: !isAdding,
            onFocus: onNameFocus,
            placeholder: t('welcome.providerName'),
          },
          url: {
            ...inColumn('url'),
            accessibilityLabel: t(type === 'stalker' ? 'stalker.portalUrl' : 'welcome.serverUrl'),
            children: usesUnencryptedHttpTransport(form.url, form.guideUrl) && (
              <FieldWarning text="welcome.httpTransportWarning" />
            ),
            nextFocusRight: type === 'linkvane' || type === 'stalker' ? submitTag : undefined,
            placeholder: type === 'xtream' ? 'http://example.com:8080' : 'https://...',
          },
          username: { ...inColumn('username'), placeholder: t('username') },
          password: {
            ...inColumn('password'),
            nextFocusRight: submitTag,
            placeholder: '........',
          },
          syncPriority: { ...linksOf('syncPriority'), chosenRef: refCallbacks.get('syncPriority') },
          macAddress: {
            ...inColumn('macAddress'),
            autoCapitalize: 'characters',
            nextFocusRight: submitTag,
          },
        }}
        type={type}
      />
      {hasGuide && (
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

const styles = StyleSheet.create({
  fields: { gap: spacing.md },
  input: { fontSize: typography.subtitle.fontSize, ...(isTV && { minHeight: 46 }) },
});

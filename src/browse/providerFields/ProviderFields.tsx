/*
 * Turns a kind of provider into the lines that a form shows for it. FIELDS_OF_KIND sets which
 * lines there are and in what order, captions and input settings are looked up by field, and the
 * form supplies the component that draws a line of text. No state is kept here: values come in
 * through input, and an edit goes out through change as an object with just the one field, which
 * the form has to merge into the rest.
 */
import type { ComponentProps, ComponentType } from 'react';
import { useTranslation } from 'react-i18next';
import { isTV } from '../../core/device/runtimePlatform';
import type { TranslationKey } from '../../core/i18n/resources';
import type { ProviderType } from '../../core/providerProfile';
import { StyleSheet, View } from '../../ui/ui';
import type { CaptionedFieldProps } from '../CaptionedField';
import { ChoiceTabs } from '../ChoiceTabs';
import { FieldCaption } from '../FieldCaption';
import { FieldWarning } from './FieldWarning';
import type { ProviderInput } from './providerInput';

/** What each kind asks for, one after the other. */
export const FIELDS_OF_KIND: Record<ProviderType, readonly (keyof ProviderInput)[]> = {
  xtream: ['name', 'url', 'username', 'password', 'syncPriority'],
  m3u: ['name', 'url'],
  linkvane: ['name', 'url'],
  stalker: ['name', 'url', 'macAddress'],
};

/**
 * The address is captioned differently from kind to kind, so url has no entry in CAPTIONS.
 */
const URL_CAPTIONS: Record<ProviderType, TranslationKey> = {
  xtream: 'welcome.serverUrl',
  m3u: 'welcome.m3uUrl',
  linkvane: 'welcome.linkvaneUrl',
  stalker: 'stalker.portalUrl',
};

const CAPTIONS = {
  name: 'welcome.providerName',
  username: 'username',
  password: 'password',
  macAddress: 'stalker.macAddress',
} as const;

/**
 * Spread after the common props and before those in own, so the form has the last word: children
 * given there for macAddress replace the warning.
 */
const INPUTS: { [Field in keyof ProviderInput]?: CaptionedFieldProps } = {
  url: { keyboardType: 'url' },
  password: { secureTextEntry: true },
  macAddress: {
    placeholder: '00:11:22:33:44:55',
    children: <FieldWarning text="stalker.sharedMacWarning" />,
  },
};

/**
 * The ids are the values that end up in syncPriority. inputOfProfile falls back to 'normal', so
 * that one has to stay among them.
 */
const PRIORITIES = [
  { id: 'live', text: 'welcome.syncPriority.live' },
  { id: 'vod', text: 'welcome.syncPriority.movies' },
  { id: 'series', text: 'welcome.syncPriority.series' },
  { id: 'normal', text: 'welcome.syncPriority.normal' },
] as const;

interface ProviderFieldsProps {
  type: ProviderType;
  input: ProviderInput;
  change(changed: Partial<ProviderInput>): void;
  /** Draws a line to type in as the form has it. */
  Field: ComponentType<CaptionedFieldProps>;
  /** What the form adds to single fields, or says in other words. */
  own: Record<Exclude<keyof ProviderInput, 'syncPriority'>, CaptionedFieldProps> & {
    syncPriority?: Pick<ComponentProps<typeof ChoiceTabs>, 'nextFocusUp' | 'nextFocusDown' | 'chosenRef'>;
  };
}

/** What the kind of provider asks for, in every form that people fill in for one. */
export function ProviderFields({ type, input, change, Field, own }: ProviderFieldsProps) {
  const { t } = useTranslation();
  // Keys are field names, so name and url keep their elements when the type changes. That holds
  // only while Field is the same component from render to render; a new one would be mounted
  // afresh, and the line being typed in would lose its focus.
  return FIELDS_OF_KIND[type].map((field) =>
    field === 'syncPriority' ? (
      <View key={field} style={styles.priority}>
        <FieldCaption>{t('welcome.syncPriority')}</FieldCaption>
        <ChoiceTabs
          {...own.syncPriority}
          choices={PRIORITIES.map(({ id, text }) => ({ id, label: t(text) }))}
          chosen={input.syncPriority}
          columns={isTV ? 4 : 2}
          label={t('welcome.syncPriority')}
          onChoose={(syncPriority) => change({ syncPriority })}
          shrinks
        />
      </View>
    ) : (
      <Field
        key={field}
        caption={t(field === 'url' ? URL_CAPTIONS[type] : CAPTIONS[field])}
        onChangeText={(text) => change({ [field]: text })}
        value={input[field]}
        {...INPUTS[field]}
        {...own[field]}
      />
    ),
  );
}

const styles = StyleSheet.create({ priority: { width: '100%' } });

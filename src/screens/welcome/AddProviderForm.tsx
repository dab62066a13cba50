/*
 * Shows the form for a provider and arranges it for a television or for touch. `form` and its
 * `editedId` decide the wording, whether the kinds can be chosen and which control comes first.
 * The fields, icons, error and button are built once and then placed in one of two layouts: side
 * by side on a television, one below the other elsewhere. `targets` joins them for the remote,
 * since the fields, the kinds and the button register their elements there and look up each
 * other's.
 */
import { useEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { ChoiceTabs } from '../../browse/ChoiceTabs';
import { isTV } from '../../core/device/runtimePlatform';
import { colors } from '../../core/theme/colors';
import { radii, spacing, surfaces, targets, typography } from '../../core/theme/designTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import { BrandMark, FocusableButton, TvFocusBoundary } from '../../tv/kit';
import { TVPressable } from '../../tv/tiles/TVPressable';
import { useTvFocusNodeRefs } from '../../tv/tiles/useTvFocusNodeRefs';
import { ArrowLeftIcon, ArrowRightIcon, ShieldIcon } from '../../ui/icons/outlineIcons';
import { ScrollView, type ScrollViewElement, StyleSheet, Text, useWindowFacts, View } from '../../ui/ui';
import { AddProviderFields, FORM_TARGETS } from './AddProviderFields';
import { ErrorBanner } from './ErrorBanner';
import { IconPicker } from './IconPicker';
import { PlayerOnlyNotice } from './PlayerOnlyNotice';
import type { useWelcome } from './useWelcome';

/**
 * Taken from what `useWelcome` returns, so a changed signature there shows up here as a type
 * error.
 */
type AddProviderFormProps = Pick<
  ReturnType<typeof useWelcome>,
  'form' | 'change' | 'submit' | 'closeForm' | 'isSubmitting'
> & { error: string | null; hasProfiles: boolean };

/**
 * `as const` keeps the keys as literal types, which lets `t` check them. The last two sets share
 * their button label.
 */
const TEXTS = {
  add: {
    eyebrow: 'welcome.onboardingEyebrow',
    title: 'welcome.onboardingTitle',
    subtitle: 'welcome.onboardingSubtitle',
    submit: 'welcome.addAction',
  },
  complete: {
    eyebrow: 'welcome.credentialsEyebrow',
    title: 'welcome.credentialsTitle',
    subtitle: 'welcome.credentialsSubtitle',
    submit: 'welcome.saveCredentials',
  },
  correct: {
    eyebrow: 'welcome.refusedEyebrow',
    title: 'welcome.refusedTitle',
    subtitle: 'welcome.refusedSubtitle',
    submit: 'welcome.saveCredentials',
  },
} as const;

/**
 * Compared with `<`: a phone 429 wide gets the kinds in one column, one 430 wide gets all four
 * side by side.
 */
const NARROW = 430;

/** Adds a provider, completes one that lacks its credentials on this device, or corrects them. */
export function AddProviderForm(props: AddProviderFormProps) {
  const { form, change, submit, closeForm, isSubmitting, error, hasProfiles } = props;
  const { t } = useTranslation();
  const { accent } = useTheme();
  const { width } = useWindowFacts();
  // One set of refs for the whole form, because links cross its parts: from the kinds to the name,
  // and from the fields to the button.
  const targets = useTvFocusNodeRefs(FORM_TARGETS, isTV);
  const scroller = useRef<ScrollViewElement>(null);
  // There it stands between the last field and the button.
  useEffect(() => {
    // Runs when the text of the error changes, so the same message twice in a row does not scroll
    // again. A television shows the error above the fields and needs no scrolling to it.
    if (error && !isTV) scroller.current?.scrollToEnd();
  }, [error]);
  // The titles cannot take focus, so moving up with the remote would stop at the first control and
  // leave them out of view. That control calls this: the row of kinds when adding, the name when
  // editing.
  const showTitle = isTV ? () => scroller.current?.scrollTo({ y: 0, animated: false }) : undefined;
  const isAdding = form.editedId === null;
  // `isRefused` counts only for an existing provider: `editedId` null gives `add` whatever the
  // flag says.
  const texts = TEXTS[isAdding ? 'add' : form.isRefused ? 'correct' : 'complete'];

  // Inside the component because one label is translated. The literal ids let `onChoose` hand a
  // valid `type` to `change`.
  const kinds = [
    { id: 'xtream', label: 'Xtream Codes' },
    { id: 'm3u', label: 'M3U Playlist' },
    { id: 'linkvane', label: 'Linkvane by Vantorel' },
    { id: 'stalker', label: t('profileType.stalker') },
  ] as const;
  const fields = (
    <AddProviderFields
      change={change}
      form={form}
      onNameFocus={isAdding ? undefined : showTitle}
      targets={targets}
    />
  );
  const icons = <IconPicker icon={form.icon} onChoose={(icon) => change({ icon })} />;
  const banner = <ErrorBanner error={error} />;
  // Disabled while a submission runs, so a second press cannot start another. The label then reads
  // `welcome.adding`, also when an existing provider is saved.
  const button = (
    <FocusableButton
      ref={targets.refCallbacks.get('submit')}
      disabled={isSubmitting}
      fullWidth
      label={t(isSubmitting ? 'welcome.adding' : texts.submit)}
      onPress={submit}
      trailing={<ArrowRightIcon color={colors.text} size={18} />}
    />
  );
  // Without `keyboardShouldPersistTaps`, the first tap on the button while the keyboard is open
  // would merely close the keyboard.
  return (
    <ScrollView
      ref={scroller}
      contentContainerStyle={styles.page}
      keyboardShouldPersistTaps="handled"
      style={styles.scroller}
    >
      <View style={styles.card}>
        <View style={styles.header}>
          {isTV ? (
            <View />
          ) : (
            <TVPressable accessibilityRole="button" onPress={closeForm} style={styles.back}>
              <ArrowLeftIcon color={colors.text} size={16} />
              <Text style={styles.backLabel}>{t(hasProfiles ? 'welcome.backToProviders' : 'back')}</Text>
            </TVPressable>
          )}
          <BrandMark size={isTV ? 52 : 44} />
        </View>
        <View style={styles.titles}>
          <Text style={[styles.eyebrow, { color: accent }]}>{t(texts.eyebrow)}</Text>
          <Text accessibilityRole="header" style={styles.title}>
            {t(texts.title)}
          </Text>
          <View style={styles.subtitle}>
            <ShieldIcon color={colors.textMuted} size={14} style={styles.icon} />
            <Text style={styles.subtitleText}>{t(texts.subtitle)}</Text>
          </View>
        </View>
        <PlayerOnlyNotice />
        {isAdding && (
          <View onFocusCapture={showTitle}>
            <ChoiceTabs
              choices={kinds}
              chosen={form.type}
              chosenRef={targets.refCallbacks.get('type')}
              columns={!isTV && width < NARROW ? 1 : kinds.length}
              label={t('profileType')}
              // The icons lie nearer to the last kinds than the fields that come next.
              nextFocusDown={targets.nodeByKey.get('name')}
              onChoose={(type) => change({ type })}
              takesFocus
            />
          </View>
        )}
        {isTV ? (
          <>
            {banner}
            <View style={styles.columns}>
              {/* From beside it, people come back to the field that they left. */}
              <TvFocusBoundary autoFocus style={styles.left}>
                {fields}
              </TvFocusBoundary>
              <View style={styles.right}>
                {icons}
                {button}
              </View>
            </View>
          </>
        ) : (
          <>
            {fields}
            {icons}
            {banner}
            {button}
          </>
        )}
      </View>
    </ScrollView>
  );
}

/**
 * The television's top padding grows with the window: at a height of 1080 the second term is 540 -
 * 340 = 200px, while at 540 it is negative and `spacing.xl` applies. The cast only satisfies the
 * style type, which knows no `max()`. On a television the header is positioned absolutely and
 * takes no height from the card. `minWidth: 0` lets both columns shrink below the width of their
 * content, so they keep their 3 to 2 split.
 */
const styles = StyleSheet.create({
  scroller: { scrollPadding: spacing.xl },
  page: isTV
    ? // In the middle for the tallest kind. Centred, the kinds would move away under the focus at every choice.
      { alignItems: 'center', padding: spacing.xl, paddingTop: `max(${spacing.xl}px, 50vh - 340px)` as '50%' }
    : { flexGrow: 1, justifyContent: 'center', alignItems: 'center' },
  card: {
    width: '100%',
    maxWidth: isTV ? 880 : 560,
    padding: spacing.xl,
    gap: isTV ? spacing.md : spacing.lg,
    ...(isTV && {
      borderRadius: radii.lg,
      ...surfaces.card,
    }),
  },
  header: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    // Beside the titles, so that the fields begin higher up.
    ...(isTV && { position: 'absolute', top: spacing.xl, right: spacing.xl }),
  },
  back: {
    minHeight: targets.mobile.minSize,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    paddingHorizontal: spacing.md,
    borderRadius: radii.pill,
    backgroundColor: colors.elevated,
  },
  backLabel: { ...typography.caption, color: colors.text },
  titles: { gap: spacing.xs },
  eyebrow: typography.eyebrow,
  title: { ...typography.headline, color: colors.text },
  subtitle: { flexDirection: 'row', gap: spacing.sm },
  icon: { flexShrink: 0, marginTop: 3 },
  subtitleText: { ...typography.body, flexShrink: 1, color: colors.textDim },
  columns: { flexDirection: 'row', gap: spacing.xl },
  left: { flex: 3, minWidth: 0 },
  right: { flex: 2, minWidth: 0, gap: spacing.lg },
});

/*
 * Renders the actions below the PIN fields for both the phone and the television form. The first
 * button submits and takes its wording from the mode; the other two appear only when the setup
 * supplies a handler for them. While a request runs, the whole group is disabled and the first
 * button shows a spinner.
 */
import type { Ref } from 'react';
import { useTranslation } from 'react-i18next';
import { useTheme } from '../../../core/theme/ThemeProvider';
import { FocusableButton } from '../../../tv/kit';
import { ActivityIndicator, type TvElement } from '../../../ui/ui';
import { PIN_TEXTS } from './pinMode';
import type { PinSetup } from './usePinSetup';

type PinButtonsProps = Pick<PinSetup, 'mode' | 'isBusy' | 'submit' | 'lock' | 'manage'> & {
  /**
   * Lets the television form move the focus here once the last digit is in; the phone form leaves
   * it out.
   */
  submitRef?: Ref<TvElement>;
  /** From the first button. */
  nextFocusUp?: number;
};

export function PinButtons({ mode, isBusy, submit, lock, manage, submitRef, nextFocusUp }: PinButtonsProps) {
  const { t } = useTranslation();
  const { accentText } = useTheme();
  const texts = PIN_TEXTS[mode];
  // Spread into each button, so that locking or managing cannot start while a submit is still
  // running.
  const common = { disabled: isBusy, fullWidth: true };
  return (
    <>
      <FocusableButton
        {...common}
        ref={submitRef}
        nextFocusUp={nextFocusUp}
        accessibilityLabel={t(texts.submitSpoken)}
        label={t(isBusy ? 'pin.saving' : texts.submit)}
        leading={isBusy && <ActivityIndicator color={accentText} size="small" />}
        onPress={submit}
      />
      {lock && (
        <FocusableButton
          {...common}
          accessibilityLabel={t('pin.a11y.lockAdult')}
          label={t('pin.lockAdultContent')}
          onPress={lock}
          variant="ghost"
        />
      )}
      {manage && (
        <FocusableButton
          {...common}
          accessibilityLabel={t('pin.a11y.manageSettings')}
          label={t('pin.manageSettings')}
          onPress={manage}
          variant="ghost"
        />
      )}
    </>
  );
}

/*
 * Draws the pairing part of the sync screen from the model: the code this device shows, the entry
 * for a code from another one, and the buttons that start or cancel a pairing. No state is kept
 * here. A press goes to the controller, and what the model says afterwards decides what is drawn
 * next. The only direct word to the rest of the screen is the wish for a control once a code has
 * appeared.
 */
import { isTV } from '../../core/device/runtimePlatform';
import { colors } from '../../core/theme/colors';
import { radii, spacing, typography } from '../../core/theme/designTokens';
import { providerSyncLayout } from '../../core/theme/layoutTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import { textSize } from '../../tv/tokens/textSize';
import { useTvPlatformMetrics } from '../../tv/tokens/useTvPlatformMetrics';
import { StyleSheet, Text, View } from '../../ui/ui';
import { CodeEntry } from './CodeEntry';
import { confirmProviderSync } from './confirmProviderSync';
import { useProviderSyncControls } from './ProviderSyncControlsContext';
import { formatProviderSyncPairingInput } from './pairingCode';
import { SyncButton } from './SyncButton';
import type { ProviderSyncScreenModel } from './useProviderSyncScreenModel';

/** Lets this device in with a code that it shows, and others with the one that they show. */
export function PairingSection({ model }: { model: ProviderSyncScreenModel }) {
  const { controller, pairingSession, shown, translate } = model;
  const { want } = useProviderSyncControls();
  const { typography: sizes } = useTvPlatformMetrics();
  // While a code is shown its button is gone, so a second session can't be started from here on
  // top of the first.
  const canPairThisDevice = shown.pairThisDeviceVisible && !pairingSession;
  // Both sides of a pairing share the cancel button, because `cancelPairing` drops the session and
  // closes the entry alike.
  const isUnderWay = pairingSession !== null || model.showPairingInput;
  // A pairing that is under way keeps the section, and with it the way to cancel, even if neither
  // offer stands any more. The return has to stay below the hooks, since React needs them in the
  // same order at each render.
  if (!isUnderWay && !canPairThisDevice && !shown.pairAnotherDeviceVisible) return null;

  // `startPairing` resolves to false when no session came of it; then the cancel button isn't
  // asked for.
  const showCode = async () => {
    // It stands right above this button.
    if (await controller.startPairing()) want('pair-cancel');
  };
  // With providers on the device the code is requested only after the person confirms. Without any
  // there is nothing to replace, so the request goes out at once.
  const pairThisDevice = () => {
    // The backup takes the place of what is here.
    if (model.hasProviders) confirmProviderSync(translate, 'join', () => void showCode());
    else void showCode();
  };
  return (
    <View style={styles.section}>
      <View>
        <Text accessibilityRole="header" style={[styles.title, isTV && textSize(sizes.title)]}>
          {translate('providerSync.pairing.title')}
        </Text>
        <Text style={[styles.text, isTV && textSize(sizes.body)]}>
          {translate(isTV ? 'providerSync.pairing.descriptionTV' : 'providerSync.pairing.description')}
        </Text>
      </View>
      {pairingSession && <CodePanel code={pairingSession.code} model={model} />}
      {canPairThisDevice && (
        <SyncButton
          icon="link"
          id="pair-this-device"
          label={translate('providerSync.pairing.pairThisDevice')}
          onPress={pairThisDevice}
          variant="primary"
        />
      )}
      {shown.pairAnotherDeviceVisible && (
        <SyncButton
          id="pair-another-device"
          label={translate('providerSync.pairing.pairAnotherDevice')}
          onPress={controller.togglePairingInput}
        />
      )}
      {model.showPairingInput && <CodeEntry model={model} />}
      {isUnderWay && (
        <SyncButton
          id="pair-cancel"
          label={translate('providerSync.pairing.cancel')}
          onPress={controller.cancelPairing}
        />
      )}
    </View>
  );
}

/**
 * The gap in the code is for reading: 48151623 is drawn as 4815 1623, while the session keeps the
 * bare digits.
 */
function CodePanel({ code, model }: { code: string; model: ProviderSyncScreenModel }) {
  const { expiresInSeconds, translate } = model;
  const { accent } = useTheme();
  const minutes = Math.floor(expiresInSeconds / 60);
  // 294 seconds give 4 minutes and 54, so 4:54; 300 give 5:00, where the padding supplies the
  // second zero.
  const time = `${minutes}:${String(expiresInSeconds % 60).padStart(2, '0')}`;
  return (
    <View style={styles.panel}>
      <Text style={[styles.code, { color: accent }]}>{formatProviderSyncPairingInput(code)}</Text>
      <Text style={styles.text}>{translate('providerSync.pairing.expires', { time })}</Text>
    </View>
  );
}

const styles = StyleSheet.create({
  section: { gap: spacing.md, paddingTop: spacing.sm },
  title: { ...typography.title, color: colors.text },
  text: { ...typography.body, color: colors.textDim },
  panel: {
    alignSelf: 'center',
    alignItems: 'center',
    minWidth: providerSyncLayout.tvCodeWidth,
    maxWidth: '100%',
    paddingHorizontal: spacing.xxl,
    paddingVertical: spacing.lg,
    borderRadius: radii.lg,
    borderWidth: 1,
    borderColor: colors.borderSoft,
    backgroundColor: colors.surface,
  },
  code: { ...typography.display, letterSpacing: 2, fontVariant: ['tabular-nums'] },
});

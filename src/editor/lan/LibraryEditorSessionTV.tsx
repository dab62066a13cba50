/*
 * Shows the state of the browser session and offers the actions that fit it. The address decides
 * the layout: without one there is a single sentence, with one there is the address, a code to
 * scan and, beside them, either the pairing code or the status. Two flags derived from the state,
 * `isDeciding` and `canStart`, choose the buttons and where the focus goes. They never hold
 * together, as one needs an address and the other needs there to be none.
 */
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { isTV } from '../../core/device/runtimePlatform';
import { colors } from '../../core/theme/colors';
import { breakpoints, spacing, targets, typography } from '../../core/theme/designTokens';
import { providerSyncLayout, tvTitledScreen } from '../../core/theme/layoutTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import { BrandMark, FocusableButton, TvScreenShell } from '../../tv/kit';
import { textSize } from '../../tv/tokens/textSize';
import { useTvPlatformMetrics } from '../../tv/tokens/useTvPlatformMetrics';
import {
  ScrollView,
  StyleSheet,
  Text,
  TVFocusGuideView,
  useHardwareBack,
  useWindowFacts,
  View,
} from '../../ui/ui';
import type { LanEditorState } from './LanEditorController';
import { PairingQr } from './PairingQr';
import { useLanEditor } from './useLanEditor';

/**
 * `satisfies` makes a status without a text a type error, while `as const` keeps the exact keys
 * for `t`.
 */
const TEXTS = {
  unavailable: 'libraryEditor.unavailable',
  idle: 'libraryEditor.ready',
  starting: 'libraryEditor.starting',
  listening: 'libraryEditor.waiting',
  paired: 'libraryEditor.paired',
  ended: 'libraryEditor.ended',
  error: 'libraryEditor.startFailed',
} as const satisfies Record<LanEditorState['status'], string>;

/**
 * Left out are the states in which a server is on its way or running, and the one in which the
 * device has none to offer.
 */
const CAN_START = new Set<LanEditorState['status']>(['idle', 'ended', 'error']);

/** Lets a browser at home order the library, as long as this is on the screen and the person has approved it. */
export function LibraryEditorSessionTV({ onClose }: { onClose(): void }) {
  const { t } = useTranslation();
  const { status, baseUrl, pendingPairing, controller } = useLanEditor();
  const isDeciding = baseUrl !== null && pendingPairing !== null;
  const canStart = baseUrl === null && CAN_START.has(status);
  // Both the button and the back key come through here, so neither can leave the panel with the
  // session still open.
  const close = () => {
    controller.stop();
    onClose();
  };
  useHardwareBack(() => {
    close();
    return true;
  });
  // The measured size of the scroll area, null until the first layout. It is measured again when
  // the area changes between its short and its filling style, and the code to scan follows.
  const [region, setRegion] = useState<{ width: number; height: number } | null>(null);
  // While starting there is no address yet, but leaving already cancels something, so the label
  // says so. After an end or an error it is a plain return.
  const closing = baseUrl !== null || status === 'starting' ? 'stopReturn' : 'return';
  return (
    <TvScreenShell contentStyle={isTV ? tvTitledScreen : styles.phone} title={t('libraryEditor.title')}>
      <Introduction />
      <ScrollView
        contentContainerStyle={styles.region}
        onLayout={({ nativeEvent }) => setRegion(nativeEvent.layout)}
        style={baseUrl === null ? styles.short : styles.scroll}
      >
        {baseUrl === null ? (
          <Sentence>{t(TEXTS[status])}</Sentence>
        ) : (
          <Way baseUrl={baseUrl} region={region}>
            {isDeciding ? <Code code={pendingPairing.code} /> : <Sentence>{t(TEXTS[status])}</Sentence>}
          </Way>
        )}
      </ScrollView>
      <TVFocusGuideView autoFocus style={styles.buttons}>
        {isDeciding && (
          <>
            <FocusableButton
              // Another browser may ask while the focus is on the approval of the first.
              key={pendingPairing.pairingId}
              hasTVPreferredFocus
              label={t('libraryEditor.reject')}
              onPress={controller.reject}
              variant="ghost"
            />
            <FocusableButton label={t('libraryEditor.approve')} onPress={controller.approve} />
          </>
        )}
        {canStart && (
          <FocusableButton hasTVPreferredFocus label={t('libraryEditor.start')} onPress={controller.start} />
        )}
        <FocusableButton
          // A new one takes the focus when it is the first again.
          key={String(isDeciding || canStart)}
          hasTVPreferredFocus={!isDeciding && !canStart}
          label={t(`libraryEditor.${closing}`)}
          onPress={close}
          variant="ghost"
        />
      </TVFocusGuideView>
    </TvScreenShell>
  );
}

/**
 * The hook inside runs on each platform, as hooks must not depend on a condition. Off the
 * television the result is false, which a style array skips, so the size from `styles.text`
 * stands.
 */
function useBodySize() {
  const { typography: sizes } = useTvPlatformMetrics();
  return isTV && textSize(sizes.bodyLarge);
}

function Sentence({ children }: { children: string }) {
  return <Text style={[styles.text, useBodySize()]}>{children}</Text>;
}

function Introduction() {
  const { t } = useTranslation();
  return (
    <View style={styles.introduction}>
      {isTV && <BrandMark size={targets.tv.minHeight} />}
      <Text style={[styles.text, styles.instructions, useBodySize()]}>{t('libraryEditor.instructions')}</Text>
    </View>
  );
}

interface WayProps {
  baseUrl: string;
  /**
   * Null as long as nothing has been measured; the address is then shown without the code to scan.
   */
  region: { width: number; height: number } | null;
  children: React.ReactNode;
}

/** Where the browser has to go, beside what happens next. */
function Way({ baseUrl, region, children }: WayProps) {
  const { typography: sizes } = useTvPlatformMetrics();
  const { width } = useWindowFacts();
  // Decides both the direction of the layout and the sum in `qrSize`, which have to go together.
  const isNarrow = width < breakpoints.tablet;
  // Used for the text and again in `qrSize`, so that the room taken off for the address matches
  // what it is drawn with.
  const addressSize = isTV ? sizes.title : typography.title.fontSize;
  return (
    <View style={[styles.way, isNarrow && styles.stacked]}>
      <View style={styles.address}>
        <Text selectable style={[styles.url, textSize(addressSize)]}>
          {baseUrl}
        </Text>
        {region && <PairingQr size={qrSize(region, addressSize, isNarrow)} url={baseUrl} />}
      </View>
      <View style={styles.next}>{children}</View>
    </View>
  );
}

/** As large as the room allows: it is scanned from the sofa. */
function qrSize(
  { width, height }: { width: number; height: number },
  addressSize: number,
  isNarrow: boolean,
) {
  // Side by side, the code gets half the width less the gap. Stacked, it may use the full width,
  // but only half the height, as the next step stands below it.
  const across = isNarrow ? width : width / 2 - spacing.huge;
  const down = isNarrow ? height / 2 : height - addressSize - spacing.sm - spacing.xxxl;
  // A narrow region of 400 by 600 gives 400 across and 300 down, so the side is 300 unless the
  // layout token is smaller. A very low region can make `down` negative, and the lower bound of 1
  // keeps the size valid.
  return Math.max(1, Math.floor(Math.min(providerSyncLayout.tvCodeWidth, across, down)));
}

function Code({ code }: { code: string }) {
  const { t } = useTranslation();
  const { accent } = useTheme();
  const { typography: sizes } = useTvPlatformMetrics();
  // The alert role is there so that a screen reader can announce the code when it appears. On the
  // television the code is twice the title size, to be compared from a distance.
  return (
    <>
      <Text
        accessibilityRole="alert"
        style={[styles.code, { color: accent }, isTV && textSize(2 * sizes.title)]}
      >
        {code}
      </Text>
      <Sentence>{t('libraryEditor.compare')}</Sentence>
    </>
  );
}

/**
 * `region` grows to fill the scroll area, which centres short content, and can still become taller
 * than the area and scroll. `short` keeps the area from growing, so the buttons follow right after
 * the sentence.
 */
const styles = StyleSheet.create({
  phone: { paddingLeft: spacing.lg, paddingRight: spacing.lg, paddingBottom: spacing.lg },
  introduction: { flexDirection: 'row', alignItems: 'center', gap: spacing.xl, paddingVertical: spacing.sm },
  instructions: { flexShrink: 1, maxWidth: providerSyncLayout.tvMaxWidth },
  text: { ...typography.body, color: colors.textDim },
  scroll: { flex: 1 },
  // What is said stands by the buttons.
  short: { flexGrow: 0 },
  region: { flexGrow: 1, justifyContent: 'center' },
  way: {
    flexGrow: 1,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.huge,
    maxWidth: providerSyncLayout.tvMaxWidth,
  },
  stacked: { flexDirection: 'column', alignItems: 'flex-start', gap: spacing.xl },
  address: { gap: spacing.lg },
  url: { color: colors.text, fontWeight: '700' },
  next: { flex: 1, gap: spacing.md },
  code: { ...typography.display, letterSpacing: 8, fontWeight: '800' },
  buttons: { flexDirection: 'row', flexWrap: 'wrap', gap: spacing.md, paddingTop: spacing.md },
});

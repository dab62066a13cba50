/*
 * Shows the actions for one library item in a modal and runs one of them at a time. Each press
 * goes through `run`, which drops it or hands it to an executor; the executor's callbacks dim the
 * buttons, show the error line and close the menu. The menu can't hide itself: it calls `onClose`
 * and relies on the parent to unmount it. It also asks to be closed when adult content is locked
 * while it is open.
 */
import { useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { isTV } from '../core/device/runtimePlatform';
import { settingsPalette } from '../core/settings/settingsPalette';
import { withAlpha } from '../core/theme/colorContrast';
import { colors, readableForeground } from '../core/theme/colors';
import { radii, shadows, spacing, typography } from '../core/theme/designTokens';
import { useTheme } from '../core/theme/ThemeProvider';
import { clock } from '../native/clock';
import { useIPTVParental } from '../state';
import { TvFocusableSurface } from '../tv/kit';
import { OptionalText } from '../tv/tiles/OptionalText';
import { textSize } from '../tv/tokens/textSize';
import { useTvPlatformMetrics } from '../tv/tokens/useTvPlatformMetrics';
import {
  FOCUS_OUTLINE_REACH,
  MaterialIcon,
  type MaterialIconName,
  Modal,
  Pressable,
  ScrollView,
  StyleSheet,
  Text,
  TVFocusGuideView,
  View,
} from '../ui/ui';
import { createLibraryActionExecutor } from './createLibraryActionExecutor';

export interface LibraryActionItem {
  /**
   * Unique within the menu: it is the React key and also decides which action is focused first.
   */
  key: string;
  label: string;
  icon: MaterialIconName;
  /**
   * The action stays in the list, dimmed and still focusable, but a press does nothing.
   */
  disabled?: boolean;
  destructive?: boolean;
  /** The menu closes first: the action leads to another screen. */
  closeBeforeRun?: boolean;
  /**
   * Counts only after success; after a failure the menu stays open anyway, to show the message.
   */
  keepOpenAfterRun?: boolean;
  /** What it throws is reported in the menu. */
  onPress(): unknown;
}

export interface LibraryActionMenuProps {
  title: string;
  subtitle?: string;
  actions: readonly LibraryActionItem[];
  /** `restoreFocus` false: the focus is wanted elsewhere. */
  onClose(options?: { restoreFocus: false }): void;
}

/** Some remotes send the press that opened the menu twice. */
const PRESS_GUARD_MS = 280;

/** What can be done with one item of the library. It is open for as long as it is mounted. */
export function LibraryActionMenu({ title, subtitle, actions, onClose }: LibraryActionMenuProps) {
  const { t } = useTranslation();
  const { layout } = useTvPlatformMetrics();
  // React calls the function once, so one executor lasts as long as the menu. A new one on each
  // render wouldn't know that an action is still running.
  const [executor] = useState(createLibraryActionExecutor);
  const [isBusy, setBusy] = useState(false);
  const [hasFailed, setFailed] = useState(false);
  // Settled when the menu opens, so the preferred focus doesn't move when actions are disabled
  // during a run. If the first action is disabled and the second is not, it is the second; if all
  // are disabled, it is undefined and no action asks for focus.
  const [firstKey] = useState(() => actions.find(({ disabled }) => !disabled)?.key);
  // On a TV a press 200 ms after opening is dropped, one after 280 ms counts. Elsewhere 0 lets
  // every press through. The monotonic clock keeps a changed system time from stretching the wait.
  const guardedUntil = useRef(isTV ? clock.monotonicNow() + PRESS_GUARD_MS : 0);
  useCloseWhenLocked(onClose);

  // Cancel, a press beside the panel and the system's back all come here, and do nothing while an
  // action runs. Locking goes straight to `onClose` and doesn't wait.
  const close = () => {
    if (!executor.isBusy()) onClose();
  };
  // It asks the executor and not `isBusy`, because the state seen here is only as new as the last
  // render, and a second press can come before the next one.
  const run = (action: Omit<LibraryActionItem, 'key'>) => {
    if (clock.monotonicNow() < guardedUntil.current || action.disabled || executor.isBusy()) return;
    // Comes before the action starts, so that the focus is free for the screen it leads to. The
    // success handler then leaves `onClose` alone, or it would be called twice.
    if (action.closeBeforeRun) onClose({ restoreFocus: false });
    void executor.execute(action.onPress, {
      onBusyChange: setBusy,
      // Null takes an earlier failure message away.
      onError: (error) => setFailed(error !== null),
      onSuccess() {
        // The menu is still there to catch a repeated press, which would run the action a second
        // time.
        if (action.keepOpenAfterRun && isTV) guardedUntil.current = clock.monotonicNow() + PRESS_GUARD_MS;
        if (!action.closeBeforeRun && !action.keepOpenAfterRun) onClose();
      },
    });
  };
  const minHeight = isTV ? layout.controlMinHeight : 48;
  // The pressable that fills the cover stands before the panel and so lies beneath it: only
  // presses beside the panel reach it. Focus and screen readers pass it by and have the cancel
  // button instead.
  return (
    <Modal animationType="fade" onRequestClose={close} transparent>
      <View style={[styles.cover, !isTV && styles.atBottom]}>
        <Pressable
          accessible={false}
          aria-hidden
          focusable={false}
          onPress={close}
          style={StyleSheet.absoluteFill}
        />
        <TVFocusGuideView
          autoFocus
          style={[styles.panel, { maxWidth: isTV ? 560 : 420 }]}
          testID="library-action-menu-sheet"
        >
          <Text numberOfLines={2} style={styles.title}>
            {title}
          </Text>
          <OptionalText numberOfLines={2} style={styles.subtitle}>
            {subtitle}
          </OptionalText>
          <ScrollView contentContainerStyle={styles.actions} style={styles.scroller}>
            {actions.map(({ key, ...action }) => (
              <ActionButton
                key={key}
                {...action}
                disabled={action.disabled || isBusy}
                hasTVPreferredFocus={key === firstKey}
                minHeight={minHeight}
                onPress={() => run(action)}
              />
            ))}
            {hasFailed && (
              <Text accessibilityLiveRegion="polite" accessibilityRole="alert" style={styles.error}>
                {t('libraryActions.actionFailed')}
              </Text>
            )}
            <ActionButton
              disabled={isBusy}
              icon="close"
              label={t('cancel')}
              minHeight={minHeight}
              onPress={close}
            />
          </ScrollView>
        </TVFocusGuideView>
      </View>
    </Modal>
  );
}

interface ActionButtonProps extends Pick<LibraryActionItem, 'label' | 'icon' | 'disabled' | 'destructive'> {
  hasTVPreferredFocus?: boolean;
  minHeight: number;
  onPress(): void;
}

/** It keeps its focus while an action runs: the remote would be lost without it. */
function ActionButton({
  label,
  icon,
  disabled = false,
  destructive,
  minHeight,
  ...props
}: ActionButtonProps) {
  const { accent } = useTheme();
  const { typography: sizes } = useTvPlatformMetrics();
  const color = destructive ? readableForeground.light : settingsPalette.text;
  // `disabled` reaches the surface only as a look and an accessibility state, so presses still
  // arrive; `run` and `close` have to turn them away.
  return (
    <TvFocusableSurface
      accessibilityLabel={label}
      accessibilityState={{ disabled }}
      {...props}
      focusable
      lowCost
      motion="none"
      style={[styles.action, { minHeight }, disabled && styles.disabled]}
      surfaceStyle={destructive && styles.destructive}
      variant="button"
    >
      <MaterialIcon color={destructive ? color : accent} name={icon} size={22} />
      <Text numberOfLines={1} style={[styles.label, isTV && textSize(sizes.bodyLarge, 4), { color }]}>
        {label}
      </Text>
    </TvFocusableSurface>
  );
}

/** What the menu is about may not be shown any longer. */
function useCloseWhenLocked(onClose: LibraryActionMenuProps['onClose']): void {
  const { isAdultUnlocked } = useIPTVParental();
  // The state as of the last effect. Only the step from unlocked to locked closes the menu; one
  // that opens while locked stays.
  const wasUnlocked = useRef(isAdultUnlocked);
  useEffect(() => {
    if (wasUnlocked.current && !isAdultUnlocked) onClose({ restoreFocus: false });
    // Must follow the check: set before it, both values would be equal and the menu would never
    // close.
    wasUnlocked.current = isAdultUnlocked;
  }, [isAdultUnlocked, onClose]);
}

/**
 * The panel is at most as high as the cover and the scroller may shrink, so a long list scrolls
 * while the title stays in place. The padding around the actions leaves room for the focus
 * outline, which the scroller would cut off.
 */
const styles = StyleSheet.create({
  cover: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    padding: spacing.lg,
    backgroundColor: colors.overlayScrim,
  },
  atBottom: { justifyContent: 'flex-end' },
  panel: {
    ...shadows.modal,
    width: '100%',
    maxHeight: '100%',
    padding: spacing.lg,
    borderRadius: radii.lg,
    borderWidth: 1,
    borderColor: settingsPalette.border,
    backgroundColor: settingsPalette.surface,
  },
  title: { ...typography.title, color: settingsPalette.text },
  subtitle: { ...typography.caption, marginTop: spacing.xs, color: settingsPalette.textSecondary },
  scroller: { flexGrow: 0, flexShrink: 1, marginTop: spacing.md },
  actions: { gap: spacing.sm, padding: FOCUS_OUTLINE_REACH },
  action: { flexDirection: 'row', justifyContent: 'flex-start', gap: spacing.md },
  destructive: { backgroundColor: withAlpha(settingsPalette.error, 0.24) },
  disabled: { opacity: 0.5 },
  label: { ...typography.subtitle, flex: 1, minWidth: 0 },
  error: { ...typography.body, padding: spacing.sm, color: settingsPalette.error },
});

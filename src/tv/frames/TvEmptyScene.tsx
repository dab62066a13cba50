/*
 * Shows a centred icon, a title, an optional message and an optional button. Its main work is to
 * let a parent send focus to that button through the ref. A request raises a counter, which
 * becomes a key for the preferred-focus hook, and also asks for focus directly; once the button
 * reports focus, the counter returns to zero. Sizes follow the platform metrics and the density
 * profile.
 */
import { type Ref, useImperativeHandle, useRef, useState } from 'react';
import { isTV } from '../../core/device/runtimePlatform';
import { spacing } from '../../core/theme/designTokens';
import {
  MaterialIcon,
  type MaterialIconName,
  type StyleProp,
  StyleSheet,
  Text,
  type TvElement,
  View,
  type ViewStyle,
} from '../../ui/ui';
import { requestTvFocus } from '../focus/focusTvTargetAfterScroll';
import { useTVPreferredFocusKey } from '../focus/useTVPreferredFocusKey';
import { OptionalText } from '../tiles/OptionalText';
import { TvFocusableSurface } from '../tiles/TvFocusableSurface';
import { textSize } from '../tokens/textSize';
import { tvMetroTheme } from '../tokens/tvMetroTheme';
import { useTvPlatformMetrics } from '../tokens/useTvPlatformMetrics';

export interface TvEmptySceneHandle {
  /** Moves focus to the action. Harmless when it is there already, so callers may repeat it. */
  focusAction(): void;
}

export interface TvEmptySceneProps {
  ref?: Ref<TvEmptySceneHandle>;
  icon: MaterialIconName;
  title: string;
  message?: string;
  /** The button needs both its label and `onAction`. */
  actionLabel?: string;
  onAction?(): void;
  style?: StyleProp<ViewStyle>;
}

/** In place of a list that has nothing to show. */
export function TvEmptyScene({ ref, icon, title, message, actionLabel, onAction, style }: TvEmptySceneProps) {
  const { densityProfile, layout, tile, typography, focus } = useTvPlatformMetrics();
  const isCompact = densityProfile === 'androidTvCompact';
  const button = useRef<TvElement>(null);
  // A ref and not state: the handle below is created once and must read the current value, and a
  // change of it needs no new render.
  const hasFocus = useRef(false);
  const [requests, setRequests] = useState(0);
  // Each request makes a different key: the first gives `empty-action:1`, a second before focus
  // arrives gives `empty-action:2`. Zero gives null, meaning nothing is requested.
  const preferredKey = useTVPreferredFocusKey(requests > 0 ? `empty-action:${requests}` : null);

  // The empty dependency list is enough because the handle uses only refs and a state setter,
  // which stay the same for the component's life.
  useImperativeHandle(
    ref,
    () => ({
      focusAction() {
        // Without this check a repeated call would raise the counter while the button has focus,
        // and with no further focus event nothing would set it back to zero.
        if (hasFocus.current) return;
        // The updater form is needed as this closure dates from the first render. The count also
        // outlives the call: if there is no button yet, the request is still pending when one
        // appears.
        setRequests((count) => count + 1);
        button.current?.focus?.();
        requestTvFocus(button.current);
      },
    }),
    [],
  );

  // The icon below is half the plate in both profiles, 32 in 64 and 46 in 92.
  const plateSize = isCompact ? 64 : 92;
  // A phone is narrow, and has the room below.
  const lines = isTV ? 2 : undefined;
  return (
    <View style={[styles.scene, { padding: layout.contentGutter }, style]}>
      <View style={[styles.plate, { width: plateSize, height: plateSize, borderRadius: layout.panelRadius }]}>
        <MaterialIcon name={icon} color={tvMetroTheme.colors.text} size={isCompact ? 32 : 46} />
      </View>
      <Text
        numberOfLines={lines}
        style={[styles.title, textSize(typography.title, spacing.xs), { marginTop: layout.sectionGap }]}
      >
        {title}
      </Text>
      <OptionalText
        numberOfLines={lines}
        style={[styles.message, textSize(typography.description, spacing.sm)]}
      >
        {message}
      </OptionalText>
      {actionLabel && onAction && (
        <TvFocusableSurface
          ref={button}
          accessibilityLabel={actionLabel}
          hasTVPreferredFocus={preferredKey !== null}
          onBlur={() => {
            hasFocus.current = false;
          }}
          onFocus={() => {
            hasFocus.current = true;
            // The request is fulfilled, so the preference is dropped; otherwise the button would
            // go on asking for focus after the user has moved away.
            setRequests(0);
          }}
          onPress={onAction}
          style={{
            minWidth: isCompact ? 172 : 208,
            minHeight: layout.controlMinHeight,
            marginTop: layout.sectionGap,
            borderRadius: tile.radius,
            borderWidth: focus.ringWidth,
          }}
          variant="button"
        >
          <Text
            adjustsFontSizeToFit
            minimumFontScale={0.75}
            numberOfLines={1}
            style={[styles.label, textSize(typography.actionLabel)]}
          >
            {actionLabel}
          </Text>
        </TvFocusableSurface>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  scene: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: tvMetroTheme.colors.background,
  },
  plate: {
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: tvMetroTheme.colors.surfaceGlass,
  },
  title: { color: tvMetroTheme.colors.text, fontWeight: '900', textAlign: 'center' },
  message: {
    maxWidth: 560,
    marginTop: spacing.xs,
    color: tvMetroTheme.colors.textMuted,
    textAlign: 'center',
  },
  label: { color: tvMetroTheme.colors.text, fontWeight: '800' },
});

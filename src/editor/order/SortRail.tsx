/*
 * Offers the controls beside or below the sort list and reports each press to its owner through a
 * callback. The only state it keeps is the text typed as a position; everything else comes in as
 * props, which decide what is disabled, shown or focused first. Saving blocks more than jumping
 * does: the buttons for the two ends stay open during a jump, while the other moves and actions
 * wait. Retry and the way back are never disabled, so there is a way on from a failure or a slow
 * save.
 */
import { type Ref, useMemo, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { isAppleTV, isTV } from '../../core/device/runtimePlatform';
import { colors } from '../../core/theme/colors';
import { spacing } from '../../core/theme/designTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import { useTVFocusGuideDestinations } from '../../tv/focus/useTVFocusGuideDestinations';
import type { ThemedTextInputElement } from '../../tv/frames/ThemedTextInput';
import { FocusableButton, SettingsTextInput } from '../../tv/kit';
import { useTvPlatformMetrics } from '../../tv/tokens/useTvPlatformMetrics';
import {
  ScrollView,
  type StyleProp,
  StyleSheet,
  TVFocusGuideView,
  type TvElement,
  View,
  type ViewStyle,
} from '../../ui/ui';

export interface SortRailProps {
  fieldRef: Ref<ThemedTextInputElement>;
  /**
   * Serves as the position of the last row too, so the button for the end jumps to exactly this
   * number. At 0 both end buttons are disabled.
   */
  total: number;
  /** Of the row that the actions are for. */
  actionTitle: string | undefined;
  /**
   * Only changes the label of the last button from back to cancel; the press goes to the same
   * callback.
   */
  isHolding: boolean;
  isSaving: boolean;
  /** The first rows are still to come, and with them the first focus: the rail must not catch it. */
  isOpening: boolean;
  isJumping: boolean;
  /**
   * Shows the button to retry. With no rows it also takes the first focus, ahead of the way back.
   */
  hasFailed: boolean;
  /** It lies below the list, and each of its lines costs the list one. */
  isBelow: boolean;
  /**
   * Positions count from 1. A typed one is passed on unchecked, so it may be NaN, a fraction or
   * beyond the total, and the receiver has to deal with that.
   */
  onJump(position: number): void;
  onActions(): void;
  /** Leads to the same order on a phone or laptop at home. */
  onBrowser(): void;
  onRetry(): void;
  onBack(): void;
  style?: StyleProp<ViewStyle>;
}

/** What can be done beside the list: far moves, the actions of a row, and the way back. */
export function SortRail(props: SortRailProps) {
  const { total, actionTitle, isHolding, isSaving, isJumping, isOpening, hasFailed, isBelow } = props;
  const { t } = useTranslation();
  const { accent } = useTheme();
  const { layout, typography: sizes } = useTvPlatformMetrics();
  // Kept as text, so that the field can be empty; it becomes a number only on the jump.
  const [place, setPlace] = useState('');
  const isBusy = isSaving || isJumping;
  const beginning = useRef<TvElement>(null);
  // Sends the focus that enters the rail to the first button, whichever control had it last. This
  // holds on Apple TV only and pauses while a move is saved or a jump runs; during a save that
  // button is disabled and could not take it. The memo keeps the list of destinations the same
  // from one render to the next.
  const entry = useTVFocusGuideDestinations(
    useMemo(() => [beginning], []),
    isAppleTV && !isBusy,
  );
  // Number('') is 0, so an empty or blank field is turned into NaN to keep it apart from a typed
  // position: "12" gives 12, "  " gives NaN, and so does "abc".
  const jumpToPlace = () => props.onJump(place.trim() ? Number(place) : Number.NaN);
  const button = { variant: 'ghost' } as const;
  // On a phone on its side it is higher than the screen, and the way back lies at its end.
  const Frame = isTV || isBelow ? View : ScrollView;
  // With no rows the list has nothing to focus, so a button here asks for the first focus: retry
  // after a failure, otherwise the way back once the opening is over. With rows neither of them
  // asks for it.
  return (
    <Frame style={[styles.frame, props.style]}>
      <TVFocusGuideView autoFocus destinations={entry} style={[styles.rail, isOpening && styles.hidden]}>
        <View style={styles.pair}>
          <FocusableButton
            {...button}
            ref={beginning}
            disabled={isSaving || total === 0}
            label={t('librarySort.tvStart')}
            onPress={() => props.onJump(1)}
            style={styles.half}
          />
          <FocusableButton
            {...button}
            disabled={isSaving || total === 0}
            label={t('librarySort.tvEnd')}
            onPress={() => props.onJump(total)}
            style={styles.half}
          />
        </View>
        <View style={styles.pair}>
          <SettingsTextInput
            ref={props.fieldRef}
            accessibilityLabel={t('librarySort.tvPosition')}
            backgroundColor={colors.sunken}
            borderColor={colors.border}
            focusedBorderColor={accent}
            inputMode="numeric"
            keyboardType="number-pad"
            onChangeText={setPlace}
            onSubmitEditing={jumpToPlace}
            placeholder={t('librarySort.tvPosition')}
            placeholderTextColor={colors.textMuted}
            style={[styles.field, isTV && { height: layout.controlMinHeight, fontSize: sizes.tileTitle }]}
            surface="app"
            textColor={colors.text}
            value={place}
          />
          <FocusableButton
            {...button}
            disabled={isBusy}
            label={t('librarySort.tvJump')}
            onPress={jumpToPlace}
            style={styles.half}
          />
        </View>
        <FocusableButton
          {...button}
          disabled={isBusy || actionTitle === undefined}
          label={t('librarySort.actions', { title: actionTitle ?? '' })}
          lines={isBelow ? 1 : 2}
          onPress={props.onActions}
        />
        <View style={isBelow ? styles.pair : styles.rail}>
          <FocusableButton
            {...button}
            disabled={isBusy}
            label={t('libraryEditor.entry')}
            onPress={props.onBrowser}
            style={isBelow && styles.half}
          />
          {hasFailed && (
            <FocusableButton
              {...button}
              hasTVPreferredFocus={total === 0}
              label={t('librarySort.retry')}
              onPress={props.onRetry}
              style={isBelow && styles.half}
            />
          )}
          <FocusableButton
            {...button}
            hasTVPreferredFocus={total === 0 && !isOpening && !hasFailed}
            label={t(isHolding ? 'cancel' : 'back')}
            onPress={props.onBack}
            style={isBelow && styles.half}
          />
        </View>
      </TVFocusGuideView>
    </Frame>
  );
}

/**
 * A minimum width of 0 lets the two parts of a pair shrink below the width of their content, so a
 * long label does not push its neighbour aside.
 */
const styles = StyleSheet.create({
  frame: { flexGrow: 0, flexShrink: 0 },
  rail: { gap: spacing.md },
  hidden: { display: 'none' },
  pair: { flexDirection: 'row', gap: spacing.md },
  half: { flex: 1, minWidth: 0, paddingHorizontal: spacing.sm },
  field: { flex: 1, minWidth: 0, marginBottom: 0 },
});

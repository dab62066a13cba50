/*
 * Lays out PIN entry for the remote, with the fields and buttons in one column and a digit pad
 * beside them. Digits from the pad and from the remote's own number keys run through the same
 * functions of `pinEntry`, which return the next entry; the form stores it and then moves the
 * focus. Elements are registered under the keys in `TARGETS`, both to request focus and to name
 * neighbours for the arrow keys. Input is ignored while the setup is busy.
 */
import { useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import { radii, spacing, surfaces } from '../../../core/theme/designTokens';
import { useMiniPlayerReach } from '../../../state/playback/useMiniPlayerReach';
import { requestTvFocus } from '../../../tv/focus/focusTvTargetAfterScroll';
import { useTVFocusableRefMap } from '../../../tv/focus/useTVFocusableRefMap';
import { TvFocusBoundary } from '../../../tv/kit';
import { useTvFocusNodeRefs } from '../../../tv/tiles/useTvFocusNodeRefs';
import { StyleSheet, useDigitKeys, View } from '../../../ui/ui';
import { PinButtons } from './PinButtons';
import { PinIntro } from './PinIntro';
import { PinKeypad } from './PinKeypad';
import { deletePinDigit, type PinFieldName, pressPinDigit } from './pinEntry';
import { PIN_TEXTS } from './pinMode';
import { TvPinField } from './TvPinField';
import type { PinSetup } from './usePinSetup';

const TARGETS = ['first', 'second', 'firstKey', 'submit'];

export function TvPinForm(setup: PinSetup) {
  const { mode, entry, setEntry, isBusy } = setup;
  const { t } = useTranslation();
  // Two lookups share the same keys: `nodeByKey` supplies the neighbours for the arrow keys, and
  // `refs` the elements to which the focus is sent.
  const { nodeByKey, refCallbacks } = useTvFocusNodeRefs(TARGETS);
  const { refs, getRefCallback } = useTVFocusableRefMap(refCallbacks);
  const { first, second } = PIN_TEXTS[mode];
  // There is no room above the small player, but beside it.
  const paddingRight = useMiniPlayerReach('right');

  // biome-ignore lint/correctness/useExhaustiveDependencies: every mode begins at its first field
  useEffect(() => requestTvFocus(refs.get('first')), [mode]);

  // `isFollowed` is false for the on-screen keypad, so the focus stays there between digits. If
  // 111 becomes 1112 in a mode with two fields, the second turns active, but only a digit from the
  // remote moves the focus to it. A complete entry goes to the submit button either way.
  const pressDigit = (digit: string, isFollowed = false) => {
    if (isBusy) return;
    const { entry: next, isComplete } = pressPinDigit(entry, digit, second !== null);
    setEntry(next);
    if (isComplete || isFollowed) requestTvFocus(refs.get(isComplete ? 'submit' : next.active));
  };
  const pressDelete = (isFollowed = false) => {
    if (isBusy) return;
    const next = deletePinDigit(entry);
    setEntry(next);
    // The field comes from the new entry, not the old one: when the active field was already
    // empty, the deletion has moved to the first.
    if (isFollowed) requestTvFocus(refs.get(next.active));
  };
  // These come from anywhere, and the ring goes to the field that they fill or empty.
  useDigitKeys(
    entry.first + entry.second === '',
    (digit) => pressDigit(digit, true),
    () => pressDelete(true),
  );
  // The keys beside the fields stand in other rows and would else be taken for what lies above.
  const above = { first: mode === 'setup' ? '' : 'submit', second: 'first' };
  // Activation updates from the latest state, because the focus can arrive right after a digit was
  // stored; spreading this render's `entry` would undo that digit.
  const field = (name: PinFieldName, label: string) => (
    <TvPinField
      ref={getRefCallback(name)}
      code={entry[name]}
      isActive={entry.active === name}
      isBusy={isBusy}
      label={label}
      nextFocusDown={nodeByKey.get('firstKey')}
      nextFocusUp={nodeByKey.get(above[name])}
      onActivate={() => setEntry((now) => ({ ...now, active: name }))}
    />
  );
  return (
    <View style={[styles.screen, { paddingRight }]}>
      <TvFocusBoundary autoFocus style={styles.card}>
        <PinIntro isLeavingRefused={setup.isLeavingRefused} mode={mode} />
        <View style={styles.columns}>
          <View style={styles.form}>
            {field('first', t(first))}
            {second && field('second', t(second))}
            <PinButtons
              {...setup}
              nextFocusUp={nodeByKey.get(second ? 'second' : 'first')}
              submitRef={getRefCallback('submit')}
            />
          </View>
          <PinKeypad firstKeyRef={getRefCallback('firstKey')} onDelete={pressDelete} onDigit={pressDigit} />
        </View>
      </TvFocusBoundary>
    </View>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1, alignItems: 'center', justifyContent: 'center' },
  card: {
    maxWidth: 720,
    padding: spacing.xl,
    gap: spacing.lg,
    borderRadius: radii.lg,
    ...surfaces.card,
  },
  columns: { flexDirection: 'row', justifyContent: 'center', gap: spacing.xxl },
  form: { width: 320, gap: spacing.md },
});

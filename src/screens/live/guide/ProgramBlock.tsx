import { useCallback } from 'react';
import { useTranslation } from 'react-i18next';
import { isTV } from '../../../core/device/runtimePlatform';
import { colors } from '../../../core/theme/colors';
import { radii } from '../../../core/theme/designTokens';
import { useTheme } from '../../../core/theme/ThemeProvider';
import { formatTimeOfDay } from '../../../core/timing/formatTimeOfDay';
import { normalizeDisplayText } from '../../../library/displayText/normalizeDisplayText';
import { AnimatedView, focusOutline, MaterialIcon, Pressable, StyleSheet, Text, View } from '../../../ui/ui';
import { describeProgram } from './describeProgram';
import type { EpgRowSlot } from './epgRowSlots';
import { useGuide } from './guideContext';

const GAP = 2;

/** One programme, as wide as it is long. On a television its row has the focus and takes the presses. */
export function ProgramBlock(props: { slot: EpgRowSlot; isFocused: boolean; onPress(): void }) {
  const { slot, isFocused } = props;
  const { leftOffset, isNow, isPast, isCatchupAvailable, prog } = slot;
  const { scrollX, sizes } = useGuide();
  const { accent, accentSoft } = useTheme();
  const { t } = useTranslation();
  const width = Math.max(slot.width - GAP, GAP);
  const { title: titleWidth, time: timeWidth, catchup: catchupWidth } = sizes.widthFor;
  // The words of a programme that began before the view stay in it.
  const stayInView = useCallback(
    (x: number) => ({
      paddingLeft: `${PADDING + Math.min(Math.max(0, x - leftOffset), Math.max(0, width - titleWidth))}px`,
    }),
    [leftOffset, width, titleWidth],
  );
  const title = normalizeDisplayText(prog.title ?? '');
  const [from, to] = [formatTimeOfDay(prog.start), formatTimeOfDay(prog.end)];
  const ground = isNow
    ? accentSoft
    : isCatchupAvailable
      ? colors.successSoft
      : isPast
        ? colors.sunken
        : colors.elevated;
  const isFaint = isPast && !isCatchupAvailable;
  const style = [
    styles.block,
    { left: leftOffset, width, height: sizes.blockHeight, top: (sizes.rowHeight - sizes.blockHeight) / 2 },
    { backgroundColor: ground },
    isFocused && { ...focusOutline(accent), outlineOffset: -1, backgroundColor: accentSoft },
  ];
  const content = (
    <>
      {isNow && <View style={[styles.edge, { backgroundColor: accent }]} />}
      <AnimatedView style={styles.words} toStyle={stayInView} value={scrollX}>
        {width >= titleWidth && (
          <View style={styles.line}>
            {isCatchupAvailable && width >= catchupWidth && (
              <MaterialIcon color={colors.success} name="replay" size={12} />
            )}
            <Text numberOfLines={1} style={[styles.title, sizes.title, isFaint && styles.faint]}>
              {title}
            </Text>
          </View>
        )}
        {width >= timeWidth && (
          <Text numberOfLines={1} style={[styles.time, sizes.time]}>{`${from} - ${to}`}</Text>
        )}
      </AnimatedView>
    </>
  );
  if (isTV) return <View style={style}>{content}</View>;
  const state = isNow ? t('a11y.liveNow') : isCatchupAvailable && t('a11y.availableForCatchup');
  const label = [describeProgram(prog, t), state].filter(Boolean).join(', ');
  return (
    <Pressable
      accessibilityLabel={label}
      accessibilityRole="button"
      disabled={isFaint}
      onPress={props.onPress}
      style={style}
    >
      {content}
    </Pressable>
  );
}

const PADDING = 8;

const styles = StyleSheet.create({
  block: { position: 'absolute', borderRadius: radii.sm, overflow: 'hidden' },
  edge: { position: 'absolute', left: 0, top: 0, bottom: 0, width: 4 },
  words: { flex: 1, justifyContent: 'center', paddingRight: 4 },
  line: { flexDirection: 'row', alignItems: 'center', gap: 4 },
  title: { flexShrink: 1, color: colors.text, fontWeight: '700' },
  faint: { color: colors.textMuted },
  time: { color: colors.textDim, fontVariant: ['tabular-nums'] },
});

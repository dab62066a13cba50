import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { colors } from '../../../core/theme/colors';
import { spacing } from '../../../core/theme/designTokens';
import { clock } from '../../../native/clock';
import { TvFocusableSurface } from '../../../tv/kit';
import { MaterialIcon, StyleSheet, Text, View } from '../../../ui/ui';
import { getEpgDayJumpTargetDate, getEpgQuickJumpTargetDate } from './epgJumpTargets';
import { useGuide } from './guideContext';

const DAY_MS = 86_400_000;
const TIMES = [
  ['now', 'nowPlaying'],
  ['plus2', 'epgPlus2h'],
  ['evening', 'epgEvening'],
] as const;
const DAYS = [
  [-1, 'epgPreviousDay', 'chevron-left'],
  [1, 'epgNextDay', 'chevron-right'],
] as const;

/** To now, to what comes later, and from day to day. */
export function QuickJumpBar({ onFocus }: { onFocus(): void }) {
  const { view, scrollX, sizes } = useGuide();
  const { t } = useTranslation();
  const [active, setActive] = useState<(typeof TIMES)[number][0] | null>('now');
  const height = sizes.toolbarHeight - 8;
  const surface = { lowCost: true, motion: 'none', variant: 'button', onFocus } as const;
  const style = [styles.button, { height, minHeight: height }];
  const jumpByDays = (dayDelta: number) => {
    setActive(null);
    const target = getEpgDayJumpTargetDate({
      timelineStartMs: view.originMs,
      scrollX: scrollX.current,
      pixelsPerMinute: sizes.pixelsPerMinute,
      dayDelta,
      dayMs: DAY_MS,
    });
    view.jumpTo(target.getTime());
  };
  const jump = (kind: (typeof TIMES)[number][0]) => {
    setActive(kind);
    const now = new Date(clock.now());
    view.jumpTo((kind === 'now' ? now : getEpgQuickJumpTargetDate(kind, now)).getTime());
  };
  return (
    <View style={[styles.bar, { height: sizes.toolbarHeight }]}>
      {TIMES.map(([kind, label]) => (
        <TvFocusableSurface
          {...surface}
          key={kind}
          accessibilityLabel={t(label)}
          onPress={() => jump(kind)}
          selected={active === kind}
          style={style}
        >
          <Text numberOfLines={1} style={[styles.label, sizes.channel]}>
            {t(label)}
          </Text>
        </TvFocusableSurface>
      ))}
      {DAYS.map(([delta, label, icon]) => (
        <TvFocusableSurface
          {...surface}
          key={label}
          accessibilityLabel={t(label)}
          onPress={() => jumpByDays(delta)}
          style={style}
        >
          <MaterialIcon color={colors.text} name={icon} size={18} />
        </TvFocusableSurface>
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  bar: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm, paddingHorizontal: spacing.sm },
  button: { flexShrink: 1, paddingHorizontal: spacing.md },
  label: { color: colors.text, fontWeight: '700' },
});

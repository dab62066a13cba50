import { memo, type Ref, useSyncExternalStore } from 'react';
import { useTranslation } from 'react-i18next';
import { isTV } from '../../../core/device/runtimePlatform';
import { colors } from '../../../core/theme/colors';
import { spacing } from '../../../core/theme/designTokens';
import { useMiniPlayerFocusEscape } from '../../../state';
import { TvFocusableSurface } from '../../../tv/kit';
import { MaterialIcon, StyleSheet, Text, TVFocusGuideView, type TvElement } from '../../../ui/ui';
import type { QuickJump } from './GuideView';
import { useGuide } from './guideContext';

interface QuickJumpBarProps {
  /** The first button. */
  ref: Ref<TvElement>;
  favoritesOnly: boolean;
  onFavoritesOnlyPress(): void;
}

const TIMES = [
  ['now', 'nowPlaying'],
  ['plus2', 'epgPlus2h'],
  ['evening', 'epgEvening'],
] as const satisfies readonly (readonly [QuickJump, string])[];
const DAYS = [
  [-1, 'epgPreviousDay', 'chevron-left'],
  [1, 'epgNextDay', 'chevron-right'],
] as const;

/** To now, to what comes later, and from day to day. */
export const QuickJumpBar = memo(function QuickJumpBar(props: QuickJumpBarProps) {
  const { ref, favoritesOnly, onFavoritesOnlyPress } = props;
  const { view, sizes } = useGuide();
  const { t } = useTranslation();
  const isMiniPlayerShown = useMiniPlayerFocusEscape();
  const lastJump = useSyncExternalStore(view.lastJump.subscribe, view.lastJump.get);
  const height = sizes.toolbarHeight - 8;
  const surface = { lowCost: true, motion: 'none', variant: 'button' } as const;
  const size = { height, minHeight: height };
  const iconStyle = [styles.button, styles.icon, size];
  return (
    <TVFocusGuideView
      autoFocus
      style={[styles.bar, { height: sizes.toolbarHeight }]}
      trapFocusRight={!isMiniPlayerShown}
    >
      {TIMES.map(([jump, label], index) => (
        <TvFocusableSurface
          {...surface}
          key={jump}
          ref={index === 0 ? ref : undefined}
          accessibilityLabel={t(label)}
          onPress={() => view.jump(jump)}
          selected={lastJump === jump}
          style={[styles.button, size]}
        >
          <Text numberOfLines={1} style={[styles.label, sizes.label]}>
            {t(label)}
          </Text>
        </TvFocusableSurface>
      ))}
      {DAYS.map(([delta, label, icon]) => (
        <TvFocusableSurface
          {...surface}
          key={label}
          accessibilityLabel={t(label)}
          onPress={() => view.jumpByDays(delta)}
          style={iconStyle}
        >
          <MaterialIcon color={colors.text} name={icon} size={18} />
        </TvFocusableSurface>
      ))}
      <TvFocusableSurface
        {...surface}
        accessibilityLabel={t('favoritesOnly')}
        accessibilityRole="tab"
        onPress={onFavoritesOnlyPress}
        selected={favoritesOnly}
        style={iconStyle}
      >
        <MaterialIcon color={colors.text} name={favoritesOnly ? 'star' : 'star-border'} size={18} />
      </TvFocusableSurface>
    </TVFocusGuideView>
  );
});

const styles = StyleSheet.create({
  bar: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm, paddingHorizontal: spacing.sm },
  button: { flexShrink: 1, paddingHorizontal: isTV ? spacing.md : spacing.sm },
  icon: { flexShrink: 0 },
  label: { color: colors.text, fontWeight: '700' },
});

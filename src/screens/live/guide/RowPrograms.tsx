import { memo, useContext, useMemo, useSyncExternalStore } from 'react';
import { useTranslation } from 'react-i18next';
import { isTV } from '../../../core/device/runtimePlatform';
import { colors } from '../../../core/theme/colors';
import { radii, spacing } from '../../../core/theme/designTokens';
import { useHasLasted } from '../../../core/waiting/useHasLasted';
import { getCatchupWindowMs } from '../../../library/catchup/catchupSupport';
import type { EpgProgram } from '../../../library/epgTypes';
import type { LibraryChannel } from '../../../library/libraryTypes';
import { AnimatedView, MaterialIcon, Pressable, StyleSheet, Text, View } from '../../../ui/ui';
import { type LiveRowHost, LiveRowHostContext } from '../LiveChannelRow';
import { buildEpgRowSlotLayout } from './epgRowSlots';
import { followTimeline, GuideLoadContext, useGuide } from './guideContext';
import { ProgramBlock } from './ProgramBlock';

export interface RowProgramsProps {
  channel: LibraryChannel;
  programs: readonly EpgProgram[];
  hasCatchup: boolean;
  nowMs: number;
}

/** The programmes of a row near the view. Who has the focus does not matter to them. */
export const RowPrograms = memo(function RowPrograms(props: RowProgramsProps) {
  const { channel, programs, hasCatchup, nowMs } = props;
  const { view, scrollX, sizes } = useGuide();
  const { startX, endX } = useSyncExternalStore(view.window.subscribe, view.window.get);
  const slots = useMemo(
    () =>
      buildEpgRowSlotLayout({
        programs,
        timelineStartMs: view.originMs,
        timelineEndMs: view.endMs,
        windowStartMs: view.timeAt(startX),
        windowEndMs: view.timeAt(endX),
        nowMs,
        pixelsPerMinute: sizes.pixelsPerMinute,
        channelHasCatchup: hasCatchup,
        catchupWindowMs: hasCatchup ? getCatchupWindowMs(channel) : 0,
      }),
    [programs, view, startX, endX, nowMs, sizes, hasCatchup, channel],
  );
  if (programs.length === 0) return <NoPrograms channel={channel} />;
  return (
    <AnimatedView style={styles.blocks} toStyle={followTimeline} value={scrollX}>
      {slots.map((slot) => (
        <ProgramBlock key={`${slot.prog.start} ${slot.prog.id}`} channelId={channel.id} slot={slot} />
      ))}
    </AnimatedView>
  );
});

/** While the list moves, most rows only wait for their programmes. A finger plays the channel here, too. */
function NoPrograms({ channel }: Pick<RowProgramsProps, 'channel'>) {
  const host = useContext(LiveRowHostContext) as LiveRowHost;
  const { sizes } = useGuide();
  const { t } = useTranslation();
  const isGuideLoading = useContext(GuideLoadContext);
  const hasLasted = useHasLasted(true);
  const label = t(isGuideLoading ? 'epgLoading' : 'emptyEpg');
  const words = hasLasted && (
    <>
      <MaterialIcon color={colors.textMuted} name="tv" size={14} />
      <Text numberOfLines={1} style={[styles.label, sizes.time]}>
        {label}
      </Text>
    </>
  );
  if (isTV) return <View style={styles.none}>{words}</View>;
  return (
    <Pressable
      accessibilityHint={t('a11y.playChannelHint')}
      accessibilityLabel={`${channel.name}. ${label}`}
      accessibilityRole="button"
      onPress={() => host.onChannelPress(channel.id)}
      style={({ pressed }) => [styles.none, pressed && styles.pressed]}
    >
      {words}
    </Pressable>
  );
}

const styles = StyleSheet.create({
  blocks: { position: 'absolute', left: 0, top: 0, bottom: 0, width: 0 },
  none: {
    position: 'absolute',
    left: 6,
    right: 6,
    top: 7,
    bottom: 7,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    paddingHorizontal: spacing.md,
    borderRadius: radii.sm,
    backgroundColor: colors.sunken,
  },
  pressed: { opacity: 0.8 },
  label: { color: colors.textMuted },
});

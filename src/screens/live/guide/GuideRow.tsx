import { memo, useContext, useMemo, useState, useSyncExternalStore } from 'react';
import { useTranslation } from 'react-i18next';
import { isTV } from '../../../core/device/runtimePlatform';
import { settingsPalette } from '../../../core/settings/settingsPalette';
import { colors } from '../../../core/theme/colors';
import { radii, spacing } from '../../../core/theme/designTokens';
import { useTheme } from '../../../core/theme/ThemeProvider';
import { getCatchupWindowMs } from '../../../library/catchup/catchupSupport';
import type { EpgProgram } from '../../../library/epgTypes';
import { AnimatedView, focusOutline, MaterialIcon, Pressable, StyleSheet, Text, View } from '../../../ui/ui';
import { ChannelLogo } from '../ChannelLogo';
import type { LiveChannel } from '../LiveChannelList';
import { type LiveRowHost, LiveRowHostContext } from '../LiveChannelRow';
import { describeProgram } from './describeProgram';
import { buildEpgRowSlotLayout } from './epgRowSlots';
import { followTimeline, useGuide } from './guideContext';
import { ProgramBlock } from './ProgramBlock';

interface GuideRowProps {
  channel: LiveChannel;
  programs: readonly EpgProgram[];
  nowMs: number;
  hasCatchup: boolean;
  isPlaying: boolean;
  isFavorite: boolean;
  onFocusChange(channelId: string, hasFocus: boolean): void;
}

/** A channel and its programmes. On a television the row has the focus, and the guide knows the programme in it. */
export const GuideRow = memo(function GuideRow(props: GuideRowProps) {
  const { channel, programs, nowMs, hasCatchup } = props;
  const host = useContext(LiveRowHostContext) as LiveRowHost;
  const { view, scrollX, sizes } = useGuide();
  const { accent } = useTheme();
  const { t } = useTranslation();
  const [hasFocus, setHasFocus] = useState(false);
  const { startX, endX } = useSyncExternalStore(view.window.subscribe, view.window.get);
  // Only the row that has the focus is drawn again when the remote moves.
  const cursorMs = useSyncExternalStore(view.cursorMs.subscribe, () =>
    hasFocus ? view.cursorMs.get() : undefined,
  );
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
  const focused = hasFocus ? view.programAtCursor(programs) : undefined;
  const isOnChannel = hasFocus && cursorMs === null;
  const outline = { ...focusOutline(accent), outlineOffset: -3 };
  const play = () => {
    const program = view.programAtCursor(programs);
    if (program) host.pressProgram(channel.id, program);
    else host.press(channel.id);
  };
  const changeFocus = (isFocused: boolean) => {
    setHasFocus(isFocused);
    props.onFocusChange(channel.id, isFocused);
  };
  const name = (
    <>
      <View>
        <ChannelLogo {...sizes.logo} name={channel.name} url={channel.logo} />
        {hasCatchup && (
          <View style={[styles.catchup, { backgroundColor: accent }]}>
            <MaterialIcon color={colors.bg} name="replay" size={10} />
          </View>
        )}
      </View>
      <Text numberOfLines={2} style={[styles.name, sizes.channel]}>
        {channel.name}
      </Text>
      {props.isFavorite && <MaterialIcon color={accent} name="favorite" size={12} />}
    </>
  );
  const cell = [
    styles.channel,
    { width: sizes.channelWidth },
    props.isPlaying && { borderLeftColor: accent },
    isOnChannel && outline,
  ];
  const timeline = (
    <View style={styles.timeline}>
      {programs.length === 0 ? (
        <View style={[styles.empty, hasFocus && !isOnChannel && outline]}>
          <MaterialIcon color={colors.textMuted} name="tv" size={14} />
          <Text style={[styles.none, sizes.time]}>{t('emptyEpg')}</Text>
        </View>
      ) : (
        hasFocus && !isOnChannel && !focused && <View style={[styles.empty, outline]} />
      )}
      <AnimatedView style={styles.blocks} toStyle={followTimeline} value={scrollX}>
        {slots.map((slot) => (
          <ProgramBlock
            key={`${slot.prog.start} ${slot.prog.id}`}
            isFocused={slot.prog === focused}
            onPress={() => host.pressProgram(channel.id, slot.prog)}
            slot={slot}
          />
        ))}
      </AnimatedView>
    </View>
  );
  const row = [styles.row, { height: sizes.rowHeight }, hasFocus && styles.current];
  if (!isTV) {
    return (
      <View style={row}>
        <Pressable
          accessibilityLabel={channel.name}
          accessibilityRole="button"
          onLongPress={() => host.openActions(channel.id)}
          onPress={() => host.press(channel.id)}
          style={cell}
        >
          {name}
        </Pressable>
        {timeline}
      </View>
    );
  }
  return (
    <Pressable
      ref={host.getRefCallback(channel.id)}
      accessibilityHint={t('a11y.openActionsHint')}
      accessibilityLabel={focused ? `${channel.name}, ${describeProgram(focused, t)}` : channel.name}
      accessibilityRole="button"
      onBlur={() => changeFocus(false)}
      onFocus={() => changeFocus(true)}
      onLongPress={() => host.openActions(channel.id)}
      onPress={play}
      style={row}
    >
      <View style={cell}>{name}</View>
      {timeline}
    </Pressable>
  );
});

const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    borderBottomWidth: 1,
    borderBottomColor: settingsPalette.surfaceSecondary,
    outlineWidth: 0,
  } as object,
  current: { backgroundColor: settingsPalette.surface },
  channel: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    paddingHorizontal: spacing.sm,
    borderLeftWidth: 3,
    borderLeftColor: 'transparent',
    borderRadius: radii.sm,
  },
  name: { flex: 1, minWidth: 0, color: colors.text, fontWeight: '700' },
  catchup: { position: 'absolute', right: -5, bottom: -5, padding: 2, borderRadius: 7 },
  timeline: { flex: 1, minWidth: 0, overflow: 'hidden' },
  blocks: { position: 'absolute', left: 0, top: 0, bottom: 0, width: 0 },
  empty: {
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
  none: { color: colors.textMuted },
});

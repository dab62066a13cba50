import type { TFunction } from 'i18next';
import { memo, useCallback, useContext, useState, useSyncExternalStore } from 'react';
import { useTranslation } from 'react-i18next';
import { isTV } from '../../../core/device/runtimePlatform';
import { settingsPalette } from '../../../core/settings/settingsPalette';
import { radii } from '../../../core/theme/designTokens';
import { useTheme } from '../../../core/theme/ThemeProvider';
import { getCatchupWindowMs } from '../../../library/catchup/catchupSupport';
import { getEpgProgramPlaybackState } from '../../../library/epgTimeline/programState';
import type { EpgProgram } from '../../../library/epgTypes';
import { AnimatedView, focusOutline, Pressable, StyleSheet, View } from '../../../ui/ui';
import type { LiveChannel } from '../LiveChannelList';
import { type LiveRowHost, LiveRowHostContext } from '../LiveChannelRow';
import { describeChannel, describeProgram } from './describeProgram';
import { EpgChannelCell } from './EpgChannelCell';
import { useGuide } from './guideContext';
import { RowPrograms } from './RowPrograms';

interface GuideRowProps {
  channel: LiveChannel;
  programs: readonly EpgProgram[];
  nowMs: number;
  hasCatchup: boolean;
  isPlaying: boolean;
  isFavorite: boolean;
  showsProvider: boolean;
  onFocusChange(channelId: string, hasFocus: boolean): void;
}

/** A channel and its programmes. On a television the row has the focus, and the guide knows the programme in it. */
export const GuideRow = memo(isTV ? TvRow : TouchRow);

function TvRow(props: GuideRowProps) {
  const { channel, programs } = props;
  const host = useContext(LiveRowHostContext) as LiveRowHost;
  const { view, sizes } = useGuide();
  const { accent, accentSoft } = useTheme();
  const { t } = useTranslation();
  const [hasFocus, setHasFocus] = useState(false);
  // Only the row that has the focus is drawn again when the remote moves.
  const cursorMs = useSyncExternalStore(view.cursorMs.subscribe, () =>
    hasFocus ? view.cursorMs.get() : undefined,
  );
  // With it the programme changes that the remote is on.
  useSyncExternalStore(view.width.subscribe, () => hasFocus && view.width.get());
  const changeFocus = (isFocused: boolean) => {
    setHasFocus(isFocused);
    props.onFocusChange(channel.id, isFocused);
  };
  const play = () => {
    const program = view.programAtCursor(programs);
    if (program) host.onProgramPress(channel.id, program);
    else host.onChannelPress(channel.id);
  };
  const focused = hasFocus ? view.programAtCursor(programs) : undefined;
  return (
    <Pressable
      {...(focused ? describeFocused(props, focused, t) : describeChannel({ ...props, ...channel }, t))}
      ref={host.getRefCallback(channel.id)}
      accessibilityRole="button"
      onBlur={() => changeFocus(false)}
      onFocus={() => changeFocus(true)}
      onLongPress={() => host.onChannelLongPress(channel.id)}
      onPress={play}
      scrollSnapAlign="center"
      style={[styles.row, { height: sizes.rowHeight }, hasFocus && styles.current]}
    >
      <ChannelOf {...props} />
      {hasFocus && (
        <View
          style={[
            styles.onChannel,
            { width: sizes.channelWidth, backgroundColor: accentSoft },
            cursorMs === null && innerOutline(accent),
          ]}
        />
      )}
      <View style={styles.timeline}>
        <ProgramsOf {...props} />
        {hasFocus && cursorMs !== null && <FocusedStretch programs={programs} />}
      </View>
    </Pressable>
  );
}

function TouchRow(props: GuideRowProps) {
  const { channel } = props;
  const host = useContext(LiveRowHostContext) as LiveRowHost;
  const { sizes } = useGuide();
  const { t } = useTranslation();
  return (
    <View style={[styles.row, { height: sizes.rowHeight }]}>
      <Pressable
        {...describeChannel({ ...props, ...channel }, t)}
        accessibilityRole="button"
        onLongPress={() => host.onChannelLongPress(channel.id)}
        onPress={() => host.onChannelPress(channel.id)}
        style={styles.touchable}
      >
        <ChannelOf {...props} />
      </Pressable>
      <View style={styles.timeline}>
        <ProgramsOf {...props} />
      </View>
    </View>
  );
}

const ChannelOf = ({ channel, hasCatchup, isFavorite, isPlaying, showsProvider }: GuideRowProps) => (
  <EpgChannelCell
    hasCatchup={hasCatchup}
    isFavorite={isFavorite}
    isPlaying={isPlaying}
    logo={channel.logo}
    name={channel.name}
    providerName={showsProvider ? channel.providerName : undefined}
  />
);

const ProgramsOf = ({ channel, hasCatchup, nowMs, programs }: GuideRowProps) => (
  <RowPrograms channel={channel} hasCatchup={hasCatchup} nowMs={nowMs} programs={programs} />
);

/** Lies over what is in view of the programme that the remote is on, or over an hour of which nothing is known. */
function FocusedStretch({ programs }: { programs: readonly EpgProgram[] }) {
  const { view, scrollX, sizes } = useGuide();
  const { accent, accentSoft } = useTheme();
  const { startMs, endMs } = view.stretchAtCursor(programs) ?? { startMs: 0, endMs: 0 };
  const toStyle = useCallback(
    (x: number) => {
      const left = Math.max(0, view.xAt(startMs) - x);
      return {
        left: `${left}px`,
        width: `${view.xAt(endMs) - x - left}px`,
        maxWidth: `calc(100% - ${left}px)`,
      };
    },
    [view, startMs, endMs],
  );
  const look = [innerOutline(accent), { backgroundColor: accentSoft }];
  if (programs.length === 0) return <View style={[styles.wholeRow, ...look]} />;
  const height = sizes.blockHeight;
  const place = { height, top: (sizes.rowHeight - height) / 2 };
  return <AnimatedView style={[styles.stretch, place, ...look]} toStyle={toStyle} value={scrollX} />;
}

/** The row cuts off what reaches beyond it. */
const innerOutline = (accent: string) => ({ ...focusOutline(accent), outlineOffset: -3 });

function describeFocused(props: GuideRowProps, program: EpgProgram, t: TFunction) {
  const { channel, hasCatchup, nowMs } = props;
  const state = getEpgProgramPlaybackState({
    nowMs,
    startMs: program.start,
    endMs: program.end,
    hasCatchup,
    catchupWindowMs: getCatchupWindowMs(channel),
  });
  const description = describeProgram(program, state, t);
  return { ...description, accessibilityLabel: `${channel.name}, ${description.accessibilityLabel}` };
}

const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    borderBottomWidth: 1,
    borderBottomColor: settingsPalette.surfaceSecondary,
    outlineWidth: 0,
    // What moves in one row lays out no other one.
    contain: 'layout paint style',
  } as object,
  current: { backgroundColor: settingsPalette.surface },
  touchable: { alignSelf: 'stretch' },
  timeline: { flex: 1, minWidth: 0, overflow: 'hidden' },
  // The letters below these stay as bright as they are.
  onChannel: {
    position: 'absolute',
    left: 0,
    top: 0,
    bottom: 0,
    borderRadius: radii.sm,
    mixBlendMode: 'lighten',
  } as object,
  stretch: { position: 'absolute', borderRadius: radii.sm, mixBlendMode: 'lighten' } as object,
  wholeRow: { position: 'absolute', left: 6, right: 6, top: 7, bottom: 7, borderRadius: radii.sm },
});

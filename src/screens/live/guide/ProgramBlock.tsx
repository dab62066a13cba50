import { memo, type ReactNode, useCallback, useContext } from 'react';
import { useTranslation } from 'react-i18next';
import { isTV } from '../../../core/device/runtimePlatform';
import { normalizeDisplayText } from '../../../core/displayText/normalizeDisplayText';
import { settingsPalette } from '../../../core/settings/settingsPalette';
import { colors } from '../../../core/theme/colors';
import { radii } from '../../../core/theme/designTokens';
import { useTheme } from '../../../core/theme/ThemeProvider';
import { formatTimeOfDay } from '../../../core/timing/formatTimeOfDay';
import {
  AnimatedView,
  MaterialIcon,
  Pressable,
  type StyleProp,
  StyleSheet,
  Text,
  View,
  type ViewStyle,
} from '../../../ui/ui';
import { type LiveRowHost, LiveRowHostContext } from '../LiveChannelRow';
import { describeProgram } from './describeProgram';
import { type EpgRowSlot, isEpgProgramBlockClickable } from './epgRowSlots';
import { useGuide } from './guideContext';

export interface ProgramBlockProps {
  channelId: string;
  slot: EpgRowSlot;
}

const GAP = 2;
const PADDING = 8;

/**
 * One programme, as wide as it is long. On a television its row has the focus and takes the presses, and the outline
 * lies over the blocks: none is drawn again when the remote moves.
 */
export const ProgramBlock = memo(function ProgramBlock({ channelId, slot }: ProgramBlockProps) {
  const { leftOffset, isNow, isPast, isCatchupAvailable } = slot;
  const { scrollX, sizes } = useGuide();
  const { accentSoft } = useTheme();
  const width = Math.max(slot.width - GAP, GAP);
  // The words of a programme that began before the view stay in it.
  const stayInView = useCallback(
    (x: number) => ({
      paddingLeft: `${PADDING + Math.min(Math.max(0, x - leftOffset), Math.max(0, width - 2 * PADDING))}px`,
    }),
    [leftOffset, width],
  );
  const box = [
    styles.block,
    { left: leftOffset, width, height: sizes.blockHeight, top: (sizes.rowHeight - sizes.blockHeight) / 2 },
    isNow && tinted(accentSoft),
    isCatchupAvailable && styles.playable,
    isPast && !isCatchupAvailable && styles.over,
  ];
  const words = <Words slot={slot} width={width} />;
  if (isTV) {
    return (
      <AnimatedView style={[styles.words, box]} toStyle={stayInView} value={scrollX}>
        {words}
      </AnimatedView>
    );
  }
  return (
    <Touchable channelId={channelId} slot={slot} style={box}>
      <AnimatedView style={[styles.words, styles.filling]} toStyle={stayInView} value={scrollX}>
        {words}
      </AnimatedView>
    </Touchable>
  );
}, isSameBlock);

/** The programmes of a row are read anew again and again, mostly the same ones. */
function isSameBlock(before: ProgramBlockProps, after: ProgramBlockProps): boolean {
  const [a, b] = [before.slot, after.slot];
  return (
    before.channelId === after.channelId &&
    a.prog.title === b.prog.title &&
    a.prog.start === b.prog.start &&
    a.prog.end === b.prog.end &&
    a.leftOffset === b.leftOffset &&
    a.width === b.width &&
    a.isNow === b.isNow &&
    a.isPast === b.isPast &&
    a.isCatchupAvailable === b.isCatchupAvailable
  );
}

function Words({ slot, width }: { slot: EpgRowSlot; width: number }) {
  const { isNow, isPast, isCatchupAvailable, prog } = slot;
  const { sizes } = useGuide();
  const { accent } = useTheme();
  const { title: titleWidth, time: timeWidth, catchup: catchupWidth } = sizes.widthFor;
  const title = (
    <Text
      numberOfLines={1}
      style={[styles.title, sizes.title, isPast && !isCatchupAvailable && styles.faint]}
    >
      {normalizeDisplayText(prog.title ?? '')}
    </Text>
  );
  const mark = isNow ? (
    <Text style={[styles.live, sizes.time, { backgroundColor: accent }]}>LIVE</Text>
  ) : (
    isCatchupAvailable &&
    width >= catchupWidth && <MaterialIcon color={colors.success} name="play-circle-outline" size={12} />
  );
  return (
    <>
      {isNow && <View style={[styles.edge, { backgroundColor: accent }]} />}
      {width >= titleWidth &&
        (mark ? (
          <View style={styles.line}>
            {mark}
            {title}
          </View>
        ) : (
          title
        ))}
      {width >= timeWidth && (
        <Text numberOfLines={1} style={[styles.time, sizes.time]}>
          {`${formatTimeOfDay(prog.start)} - ${formatTimeOfDay(prog.end)}`}
        </Text>
      )}
    </>
  );
}

interface TouchableProps extends ProgramBlockProps {
  style: StyleProp<ViewStyle>;
  children: ReactNode;
}

function Touchable({ channelId, slot, style, children }: TouchableProps) {
  const host = useContext(LiveRowHostContext) as LiveRowHost;
  const { t } = useTranslation();
  const isClickable = isEpgProgramBlockClickable(slot);
  return (
    <Pressable
      {...describeProgram(slot.prog, slot, t)}
      accessibilityRole={isClickable ? 'button' : 'text'}
      disabled={!isClickable}
      onPress={() => host.onProgramPress(channelId, slot.prog)}
      style={({ pressed }) => [style, pressed && styles.pressed]}
    >
      {children}
    </Pressable>
  );
}

/** Some guides let programmes overlap: the words of the one below must not show through. */
const tinted = (tint: string) =>
  ({
    backgroundColor: settingsPalette.background,
    backgroundImage: `linear-gradient(${tint}, ${tint})`,
  }) as object;

const styles = StyleSheet.create({
  block: {
    position: 'absolute',
    borderRadius: radii.sm,
    overflow: 'hidden',
    backgroundColor: colors.elevated,
    // The gap, also where it begins over another one.
    boxShadow: `-${GAP}px 0 ${settingsPalette.background}`,
  },
  playable: tinted(colors.successSoft),
  over: { backgroundColor: colors.sunken, backgroundImage: 'none' } as object,
  pressed: { opacity: 0.7 },
  edge: { position: 'absolute', left: 0, top: 0, bottom: 0, width: 4 },
  words: { justifyContent: 'center', paddingRight: 4 },
  filling: { flex: 1 },
  line: { flexDirection: 'row', alignItems: 'center', gap: 4 },
  live: { paddingHorizontal: 4, borderRadius: radii.sm, color: colors.text, fontWeight: '800' },
  title: { flexShrink: 1, color: colors.text, fontWeight: '700' },
  faint: { color: colors.textMuted },
  time: { color: colors.textDim, fontVariant: ['tabular-nums'] },
});

import { colors } from '../../core/theme/colors';
import { focus, radii, shadows, spacing } from '../../core/theme/designTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import type { EpgProgram } from '../../library/epgTypes';
import type { LibraryChannel } from '../../library/libraryTypes';
import { AppImage } from '../../tv/tiles/AppImage';
import { type AnimatedValue, AnimatedView, StyleSheet, Text, View } from '../../ui/ui';
import { playerLayers } from './playerLayers';

export interface ChannelSwitchOverlayProps {
  channel: LibraryChannel;
  /** Its place among its neighbours. */
  channelNumber: number;
  currentProgram: EpgProgram | null;
  opacity: AnimatedValue;
  top: number;
  right: number;
}

export const SWITCH_CARD_HEIGHT = 70;

const toOpacity = (opacity: number) => ({ opacity: String(opacity) });

/** Says for a moment where the keys have led. */
export function ChannelSwitchOverlay(props: ChannelSwitchOverlayProps) {
  const { channel, channelNumber, currentProgram, opacity, top, right } = props;
  const { accent, accentText } = useTheme();
  return (
    <AnimatedView
      toStyle={toOpacity}
      value={opacity}
      pointerEvents="none"
      style={[styles.card, { top, right, borderColor: accent }]}
      testID="channel-switch-card"
    >
      <View style={[styles.number, { backgroundColor: accent }]}>
        <Text numberOfLines={1} style={[styles.numberText, { color: accentText }]}>
          {channelNumber}
        </Text>
      </View>
      {channel.logo?.startsWith('http') && (
        <AppImage contentFit="contain" style={styles.logo} uri={channel.logo} />
      )}
      <View style={styles.texts}>
        <Text numberOfLines={1} style={styles.name}>
          {channel.name}
        </Text>
        {currentProgram && (
          <Text numberOfLines={1} style={styles.program}>
            {currentProgram.title}
          </Text>
        )}
      </View>
    </AnimatedView>
  );
}

const styles = StyleSheet.create({
  card: {
    position: 'absolute',
    zIndex: playerLayers.switchCard,
    minWidth: 250,
    maxWidth: 360,
    height: SWITCH_CARD_HEIGHT,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    paddingHorizontal: spacing.md,
    borderWidth: focus.ringWidth,
    borderRadius: radii.md,
    backgroundColor: colors.overlayPanel,
    ...shadows.card,
  },
  number: {
    minWidth: 36,
    height: 36,
    paddingHorizontal: 4,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radii.sm,
  },
  numberText: { fontSize: 16, lineHeight: 20, fontWeight: '800', fontVariant: ['tabular-nums'] },
  logo: { width: 40, height: 28 },
  texts: { flex: 1, minWidth: 0 },
  name: { color: colors.overlayText, fontSize: 16, lineHeight: 21, fontWeight: '700' },
  program: { color: colors.overlayTextSoft, fontSize: 13, lineHeight: 18 },
});

import { memo } from 'react';
import { colors } from '../../../core/theme/colors';
import { radii, spacing } from '../../../core/theme/designTokens';
import { useTheme } from '../../../core/theme/ThemeProvider';
import { OptionalText } from '../../../tv/tiles/OptionalText';
import { MaterialIcon, StyleSheet, Text, View } from '../../../ui/ui';
import { ChannelLogo } from '../ChannelLogo';
import { useGuide } from './guideContext';

export interface EpgChannelCellProps {
  name: string;
  logo: string | undefined;
  /** In a library of several providers. */
  providerName: string | undefined;
  hasCatchup: boolean;
  isFavorite: boolean;
  isPlaying: boolean;
}

/** The channel at the beginning of its row. */
export const EpgChannelCell = memo(function EpgChannelCell(props: EpgChannelCellProps) {
  const { name, providerName, isPlaying } = props;
  const { sizes } = useGuide();
  const { accent } = useTheme();
  return (
    <View style={[styles.cell, { width: sizes.channelWidth }, isPlaying && { borderLeftColor: accent }]}>
      <View>
        <ChannelLogo {...sizes.logo} name={name} url={props.logo} />
        {props.hasCatchup && (
          <View style={[styles.catchup, { backgroundColor: accent }]}>
            <MaterialIcon color={colors.bg} name="history" size={10} />
          </View>
        )}
      </View>
      <View style={styles.texts}>
        <Text numberOfLines={providerName ? 1 : 2} style={[styles.name, sizes.channel]}>
          {name}
        </Text>
        <OptionalText numberOfLines={1} style={[styles.provider, sizes.time]}>
          {providerName?.toUpperCase()}
        </OptionalText>
      </View>
      {props.isFavorite && <MaterialIcon color={accent} name="favorite" size={12} />}
    </View>
  );
});

const styles = StyleSheet.create({
  cell: {
    height: '100%',
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    paddingHorizontal: spacing.sm,
    borderLeftWidth: 3,
    borderLeftColor: 'transparent',
    borderRadius: radii.sm,
  },
  texts: { flex: 1, minWidth: 0 },
  name: { color: colors.text, fontWeight: '700' },
  provider: { color: colors.textMuted },
  catchup: { position: 'absolute', right: -5, bottom: -5, padding: 2, borderRadius: 7 },
});

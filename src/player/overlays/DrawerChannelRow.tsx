import type { Ref } from 'react';
import { useNoGuideText } from '../../browse/useNoGuideText';
import { channelLogo } from '../../core/brand/pictures';
import { colors } from '../../core/theme/colors';
import { useTheme } from '../../core/theme/ThemeProvider';
import { TvFocusableSurface } from '../../tv/kit';
import { AppImage } from '../../tv/tiles/AppImage';
import { MaterialIcon, StyleSheet, Text, type TvElement, View } from '../../ui/ui';
import type { DrawerChannel } from '../live/liveDrawerRules';
import { drawerRow } from './drawerRow';

interface DrawerChannelRowProps {
  ref?: Ref<TvElement>;
  channel: DrawerChannel;
  hasTVPreferredFocus?: boolean;
  isPlaying: boolean;
  programme: string | undefined;
  onFocus?(): void;
  onPress(): void;
}

/** A channel and what it shows. */
export function DrawerChannelRow({ channel, isPlaying, programme, ...row }: DrawerChannelRowProps) {
  const { accent } = useTheme();
  const noGuide = useNoGuideText(channel.id);
  const shown = programme ?? noGuide;
  return (
    <TvFocusableSurface
      {...row}
      accessibilityLabel={`${channel.name}, ${shown}`}
      lowCost
      selected={isPlaying}
      style={drawerRow.row}
      variant="row"
    >
      <View style={styles.logo}>
        {channel.logo ? (
          <AppImage
            contentFit="contain"
            fallbackSource={channelLogo}
            placeholder={null}
            style={StyleSheet.absoluteFill}
            uri={channel.logo}
          />
        ) : (
          <MaterialIcon color={colors.textDim} name="tv" size={24} />
        )}
      </View>
      <View style={drawerRow.texts}>
        <Text numberOfLines={1} style={[drawerRow.name, isPlaying && { color: accent }]}>
          {channel.name}
        </Text>
        <Text numberOfLines={1} style={drawerRow.note}>
          {shown}
        </Text>
      </View>
      {isPlaying && <MaterialIcon color={accent} name="check" size={20} />}
    </TvFocusableSurface>
  );
}

const styles = StyleSheet.create({
  logo: { width: 44, height: 44, alignItems: 'center', justifyContent: 'center' },
});

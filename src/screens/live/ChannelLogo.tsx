import { memo, useState } from 'react';
import { colors } from '../../core/theme/colors';
import { radii } from '../../core/theme/designTokens';
import { AppImage } from '../../tv/tiles/AppImage';
import { senderLogoStyle } from '../../tv/tiles/senderLogoStyle';
import { MaterialIcon, StyleSheet, Text, View } from '../../ui/ui';
import { useIsStaying } from './passingRows';

export interface ChannelLogoProps {
  url?: string;
  name: string;
  width: number;
  height: number;
}

const isWebAddress = (url: string | undefined) => url?.startsWith('http') === true;

/** The channel's logo; its first letter in place of one that cannot be loaded. */
export const ChannelLogo = memo(function ChannelLogo({ url, name, width, height }: ChannelLogoProps) {
  const [failedUrl, setFailedUrl] = useState<string>();
  const isStaying = useIsStaying();
  const size = { width, height };
  const accessibilityLabel = `Logo for ${name}`;
  if (isWebAddress(url) && url !== failedUrl) {
    return (
      <AppImage
        accessibilityLabel={accessibilityLabel}
        contentFit="contain"
        onError={() => setFailedUrl(url)}
        placeholder={null}
        style={[size, senderLogoStyle]}
        uri={isStaying ? url : undefined}
      />
    );
  }
  return (
    <View accessibilityLabel={accessibilityLabel} accessibilityRole="image" style={[styles.plate, size]}>
      {url && url === failedUrl ? (
        <Text style={[styles.letter, { fontSize: height * 0.6, lineHeight: height }]}>
          {[...name.trim()][0]?.toUpperCase() ?? '?'}
        </Text>
      ) : (
        <MaterialIcon color={colors.textMuted} name="tv" size={height * 0.75} />
      )}
    </View>
  );
});

const styles = StyleSheet.create({
  plate: {
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radii.sm,
    overflow: 'hidden',
    backgroundColor: colors.elevated,
  },
  letter: { color: colors.text, fontWeight: '800' },
});

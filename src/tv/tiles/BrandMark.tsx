import { characterLogo, icon } from '../../core/brand/pictures';
import { colors } from '../../core/theme/colors';
import { radii } from '../../core/theme/designTokens';
import { type StyleProp, StyleSheet, View, type ViewStyle } from '../../ui/ui';
import { AppImage } from './AppImage';

const NAMED_SIZES = { 'mobile-header': 28, 'tv-header': 32, settings: 88, hero: 200 };

export interface BrandMarkProps {
  size?: number | keyof typeof NAMED_SIZES;
  /** The icon on a plate, or the character. */
  variant?: 'icon' | 'character';
  style?: StyleProp<ViewStyle>;
  imageStyle?: StyleProp<ViewStyle>;
  plateColor?: string;
}

export function BrandMark({
  size = 'tv-header',
  variant = size === 'hero' ? 'character' : 'icon',
  style,
  imageStyle,
  plateColor = colors.brandNavy,
}: BrandMarkProps) {
  const edge = typeof size === 'number' ? size : (NAMED_SIZES[size] ?? NAMED_SIZES['tv-header']);
  const label = { accessibilityLabel: 'Velmora', accessibilityRole: 'image' } as const;
  if (variant === 'character') {
    return (
      <View {...label} style={[{ width: edge, height: edge }, style]}>
        <AppImage contentFit="contain" source={characterLogo} style={[styles.picture, imageStyle]} />
      </View>
    );
  }
  const borderRadius = Math.min(Math.max(6, Math.round(edge * 0.25)), radii.lg);
  const plate = { width: edge, height: edge, borderRadius, backgroundColor: plateColor };
  return (
    <View {...label} style={[styles.plate, plate, style]}>
      <AppImage source={icon} style={styles.picture} />
    </View>
  );
}

const styles = StyleSheet.create({
  plate: { alignItems: 'center', justifyContent: 'center', overflow: 'hidden' },
  picture: { width: '100%', height: '100%' },
});

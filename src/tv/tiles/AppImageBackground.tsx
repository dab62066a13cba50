import { memo, type ReactNode } from 'react';
import { type StyleProp, StyleSheet, View, type ViewStyle } from '../../ui/ui';
import { AppImage, type AppImageProps } from './AppImage';

export interface AppImageBackgroundProps extends AppImageProps {
  children?: ReactNode;
  imageStyle?: StyleProp<ViewStyle>;
}

/** A box with a picture behind its content. */
export const AppImageBackground = memo(function AppImageBackground(props: AppImageBackgroundProps) {
  const { style, imageStyle, children, ...image } = props;
  return (
    <View style={[styles.box, style]}>
      <View aria-hidden pointerEvents="none" style={StyleSheet.absoluteFill}>
        <AppImage {...image} style={[StyleSheet.absoluteFill, imageStyle]} />
      </View>
      {children}
    </View>
  );
});

const styles = StyleSheet.create({ box: { overflow: 'hidden' } });

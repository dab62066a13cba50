/*
 * Draws the centred mark with the app's title and version below, and calls onReady once it is
 * mounted. It keeps no state and leads nowhere.
 */
import { useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import { characterLogo, SPLASH_PICTURE_SIZE } from '../core/brand/pictures';
import { colors } from '../core/theme/colors';
import { spacing, typography } from '../core/theme/designTokens';
import { deviceFacts } from '../native/deviceFacts';
import { Image, StyleSheet, Text, View } from '../native/ui';

/** What the app shows until it has screens to navigate: its mark, where the splash had it, and its version. */
export function FirstScreen({ onReady }: { onReady: () => void }) {
  const { t } = useTranslation();
  // Runs after the first commit and again whenever onReady is another function, so a caller that
  // wants one report must pass a stable one.
  useEffect(onReady, [onReady]);
  return (
    <View style={styles.screen}>
      <Image source={characterLogo} style={styles.mark} />
      <Text style={styles.version}>
        {t('appTitle')} {deviceFacts.app.version}
      </Text>
    </View>
  );
}

/**
 * The mark has the splash picture's size and is centred alone: the version is positioned
 * absolutely, so it takes no room in the column and cannot push the mark upwards.
 */
const styles = StyleSheet.create({
  screen: { flex: 1, alignItems: 'center', justifyContent: 'center' },
  mark: { width: SPLASH_PICTURE_SIZE, height: SPLASH_PICTURE_SIZE },
  version: { ...typography.title, position: 'absolute', bottom: spacing.huge, color: colors.textDim },
});

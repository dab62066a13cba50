import { useTranslation } from 'react-i18next';
import { isTV } from '../../core/device/runtimePlatform';
import { colors } from '../../core/theme/colors';
import { spacing, typography } from '../../core/theme/designTokens';
import { BrandMark } from '../../tv/kit';
import { textSize } from '../../tv/tokens/textSize';
import { useTvPlatformMetrics } from '../../tv/tokens/useTvPlatformMetrics';
import { StyleSheet, Text, View } from '../../ui/ui';
import { PlayerOnlyNotice } from './PlayerOnlyNotice';

const MARK = isTV ? 82 : 164;

/** A television with room to spare is greeted in larger letters. */
const LARGE = {
  wordmark: textSize(60, 8),
  tagline: textSize(32, 6),
  description: { ...textSize(20, 9), maxWidth: 820 },
  notice: { ...textSize(16), maxWidth: 780 },
};

/** Who greets, and what this is. */
export function WelcomeIntro() {
  const { t } = useTranslation();
  const { densityProfile } = useTvPlatformMetrics();
  const large = isTV && densityProfile !== 'androidTvCompact' ? LARGE : undefined;
  return (
    <View style={styles.intro}>
      <BrandMark size={MARK} style={styles.mark} variant="character" />
      <Text accessibilityRole="header" style={[styles.wordmark, large?.wordmark]}>
        Velmora
      </Text>
      <Text style={[styles.tagline, large?.tagline]}>{t('welcome.tagline')}</Text>
      <Text numberOfLines={isTV ? 2 : undefined} style={[styles.description, large?.description]}>
        {t('welcome.description')}
      </Text>
      <PlayerOnlyNotice textStyle={large?.notice} />
    </View>
  );
}

const styles = StyleSheet.create({
  intro: { alignItems: 'center', gap: isTV ? spacing.sm : spacing.md },
  wordmark: {
    ...typography.display,
    fontSize: isTV ? 36 : 44,
    lineHeight: isTV ? 42 : 46,
    color: colors.brandOrange,
    textAlign: 'center',
  },
  // The picture has a margin of its own.
  mark: { marginVertical: -MARK / 10 },
  tagline: { ...typography.title, color: colors.text, textAlign: 'center' },
  description: { ...typography.body, maxWidth: 620, color: colors.textDim, textAlign: 'center' },
});

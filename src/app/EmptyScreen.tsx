/*
 * Fills a screen with an icon, a translated title and a button that goes back in the navigation,
 * inside a guide that draws a remote's focus to it.
 */
import { useTranslation } from 'react-i18next';
import type { TranslationKey } from '../core/i18n/resources';
import { TvEmptyScene } from '../tv/kit';
import { type MaterialIconName, StyleSheet, TVFocusGuideView, useNavigation } from '../ui/ui';

/** A screen that has nothing to show yet, and the way back. */
export function EmptyScreen({ icon, titleKey }: { icon: MaterialIconName; titleKey: TranslationKey }) {
  const { t } = useTranslation();
  const navigation = useNavigation();
  return (
    <TVFocusGuideView autoFocus style={styles.fill}>
      <TvEmptyScene actionLabel={t('back')} icon={icon} onAction={navigation.goBack} title={t(titleKey)} />
    </TVFocusGuideView>
  );
}

/**
 * Without it the guide would be only as high as its content, and the scene could not fill the
 * screen.
 */
const styles = StyleSheet.create({ fill: { flex: 1 } });

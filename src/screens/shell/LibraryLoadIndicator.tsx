/*
 * Draws the centred panel of a first load: a spinner, a title, the phase, a detail line and a
 * progress bar. All of it derives from the one status passed in; nothing is kept between renders.
 * The texts come from the helpers in libraryLoadTexts, and the sizes from a hook that chooses
 * between TV metrics and the phone's design tokens.
 */
import { memo } from 'react';
import { useTranslation } from 'react-i18next';
import { isTV } from '../../core/device/runtimePlatform';
import { settingsPalette } from '../../core/settings/settingsPalette';
import { spacing, typography } from '../../core/theme/designTokens';
import type { LibraryLoadStatus } from '../../providers/libraryLoadStatus';
import { textSize } from '../../tv/tokens/textSize';
import { useTvPlatformMetrics } from '../../tv/tokens/useTvPlatformMetrics';
import { ActivityIndicator, StyleSheet, Text, View } from '../../ui/ui';
import { getLibraryLoadDetail, getLibraryLoadPhaseKey, toPercent } from './libraryLoadTexts';

/** What people look at while a provider loads for the first time. */
export const LibraryLoadIndicator = memo(function LibraryLoadIndicator(props: { status: LibraryLoadStatus }) {
  const { status } = props;
  const { t } = useTranslation();
  const size = useSizes();
  // A missing or NaN step progress is not finite, so the bar falls back to the overall progress.
  // Zero is finite: a step that has just begun shows 0%, not the overall figure. The same flag
  // picks the caption, so label and number speak of the same thing.
  const hasStep = Number.isFinite(status.stepProgress);
  // Rounded and clamped to 0–100, which the bar's width and the accessibility value both rely on:
  // 0.426 gives 43, and 1.2 gives 100.
  const percent = toPercent((hasStep ? status.stepProgress : status.progress) ?? 0);
  return (
    <View style={[styles.panel, { gap: size.gap }, size.panel]} testID="library-load">
      <ActivityIndicator color={settingsPalette.primary} size="large" />
      <Text numberOfLines={2} style={[styles.title, size.title]}>
        {status.profileName
          ? t('libraryLoad.titleWithProfile', { name: status.profileName })
          : t('libraryLoad.title')}
      </Text>
      <Text numberOfLines={2} style={[styles.phase, size.text]}>
        {t(getLibraryLoadPhaseKey(status.phase))}
      </Text>
      <Text numberOfLines={3} style={[styles.detail, size.text]}>
        {getLibraryLoadDetail(status, t) ?? t('libraryLoad.counting')}
      </Text>
      <View style={styles.progress}>
        <View style={styles.line}>
          <Text numberOfLines={1} style={[styles.step, size.note]}>
            {t(hasStep ? 'libraryLoad.stepProgress' : 'libraryLoad.progress')}
          </Text>
          <Text style={[styles.percent, size.note]}>{percent}%</Text>
        </View>
        <View
          accessibilityRole="progressbar"
          aria-valuemax={100}
          aria-valuemin={0}
          aria-valuenow={percent}
          style={[styles.track, { height: isTV ? 7 : 5 }]}
        >
          <View style={[styles.fill, { width: `${percent}%` }]} />
        </View>
      </View>
    </View>
  );
});

function useSizes() {
  // Called before the branch because hooks must run unconditionally; a phone leaves the result
  // unused. There the panel takes 84% of its parent up to 420: a parent of 360 gives about 302,
  // while one of 600 would give 504 and is capped.
  const { densityProfile, layout, typography: sizes } = useTvPlatformMetrics();
  if (!isTV) {
    return {
      gap: spacing.md,
      panel: { width: '84%', maxWidth: 420 } as const,
      title: typography.title,
      text: typography.body,
      note: typography.caption,
    };
  }
  return {
    gap: layout.sectionGap,
    panel: { width: densityProfile === 'androidTvCompact' ? 420 : 480 },
    title: textSize(sizes.title),
    text: textSize(sizes.description),
    note: textSize(sizes.caption),
  };
}

/**
 * The panel centres its children, so the progress block has to stretch itself or it would shrink
 * to its text. The track hides its overflow to keep the fill inside the rounded ends.
 */
const styles = StyleSheet.create({
  panel: { alignItems: 'center' },
  title: { color: settingsPalette.text, fontWeight: '800', textAlign: 'center' },
  phase: { color: settingsPalette.textSecondary, textAlign: 'center' },
  detail: {
    color: settingsPalette.text,
    fontWeight: '700',
    textAlign: 'center',
    fontVariant: ['tabular-nums'],
  },
  progress: { alignSelf: 'stretch', gap: spacing.sm },
  line: { flexDirection: 'row', justifyContent: 'space-between', gap: spacing.md },
  step: { flex: 1, minWidth: 0, color: settingsPalette.textSecondary },
  percent: { color: settingsPalette.text, fontWeight: '700', fontVariant: ['tabular-nums'] },
  track: {
    alignSelf: 'stretch',
    overflow: 'hidden',
    borderRadius: 4,
    backgroundColor: settingsPalette.divider,
  },
  fill: { height: '100%', borderRadius: 4, backgroundColor: settingsPalette.primary },
});

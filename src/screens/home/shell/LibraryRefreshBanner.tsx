/*
 * Shows the progress of a library refresh as a strip with a label, a percentage, a bar and an
 * optional detail line. It merges two sources: the refresh status, which is required, and the
 * status of a running load, which may be missing. An active load decides label and colour, while
 * the percentage takes whichever source is further along. With neither of them to show, nothing is
 * rendered.
 */
import { memo } from 'react';
import { useTranslation } from 'react-i18next';
import { isTV } from '../../../core/device/runtimePlatform';
import { settingsPalette } from '../../../core/settings/settingsPalette';
import { radii, spacing, typography } from '../../../core/theme/designTokens';
import { StyleSheet, Text, View } from '../../../native/ui';
import type { LibraryLoadStatus } from '../../../providers/libraryLoadStatus';
import {
  getLibraryRefreshMessageKey,
  type LibraryRefreshStatus,
} from '../../../state/loadStatus/libraryRefreshStatus';
import { getLibraryLoadDetail, getLibraryLoadPhaseKey, toPercent } from './libraryLoadTexts';

export interface LibraryRefreshBannerProps {
  status: LibraryRefreshStatus;
  /**
   * Counts as a load only while its isActive is set; an inactive one cannot make the strip appear
   * by itself.
   */
  loadStatus?: LibraryLoadStatus;
}

/** A strip between header and content while the library on screen is being brought up to date. */
export const LibraryRefreshBanner = memo(function LibraryRefreshBanner(props: LibraryRefreshBannerProps) {
  const { status, loadStatus } = props;
  const { t } = useTranslation();
  // Narrowed to null when inactive, so the lines below can test one value for both a missing and a
  // finished load.
  const load = loadStatus?.isActive ? loadStatus : null;
  if (!status.isVisible && !load) return null;
  // The larger of the two, so the bar does not fall back when a load starts behind a refresh that
  // is already further on. Without an active load the second value is 0 and the refresh decides
  // alone.
  const percent = toPercent(Math.max(status.progress, load?.progress ?? 0));
  const labelKey = load ? getLibraryLoadPhaseKey(load.phase) : getLibraryRefreshMessageKey(status.phase);
  const detail = loadStatus && getLibraryLoadDetail(loadStatus, t);
  // Red is kept for a failed refresh with no load running. If the phase is error but a load is
  // active, the strip shows the primary colour and the phase of that load.
  const color = !load && status.phase === 'error' ? settingsPalette.error : settingsPalette.primary;
  // The same percentage feeds the accessibility value, the text and the width of the bar, so the
  // three agree. With pointerEvents set to none the strip takes no touches.
  return (
    <View
      accessibilityRole="progressbar"
      aria-valuemax={100}
      aria-valuemin={0}
      aria-valuenow={percent}
      pointerEvents="none"
      style={[styles.strip, isTV ? styles.tv : styles.mobile, { borderColor: color }]}
      testID="library-refresh-banner"
    >
      <View style={styles.line}>
        <Text numberOfLines={1} style={styles.label}>
          {t(labelKey)}
        </Text>
        <Text style={styles.percent}>{percent}%</Text>
      </View>
      <View style={styles.track}>
        <View style={[styles.fill, { width: `${percent}%`, backgroundColor: color }]} />
      </View>
      {detail && (
        <Text numberOfLines={1} style={styles.detail}>
          {detail}
        </Text>
      )}
    </View>
  );
});

/**
 * The label has flex 1 and minWidth 0, so a long text is cut short and does not push the
 * percentage out. Tabular figures keep the number from jittering as it counts.
 */
const styles = StyleSheet.create({
  strip: {
    gap: spacing.xs,
    borderWidth: 1,
    borderRadius: radii.md,
    backgroundColor: settingsPalette.primaryLight,
  },
  tv: {
    marginHorizontal: spacing.lg,
    marginBottom: spacing.md,
    paddingHorizontal: spacing.lg,
    paddingVertical: spacing.sm,
  },
  mobile: {
    marginHorizontal: spacing.md,
    marginVertical: spacing.sm,
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.sm,
  },
  line: { flexDirection: 'row', justifyContent: 'space-between', gap: spacing.md },
  label: { ...typography.caption, flex: 1, minWidth: 0, color: settingsPalette.text, fontWeight: '700' },
  percent: { ...typography.caption, color: settingsPalette.text, fontVariant: ['tabular-nums'] },
  track: { height: 4, overflow: 'hidden', borderRadius: 2, backgroundColor: settingsPalette.divider },
  fill: { height: '100%', borderRadius: 2 },
  detail: { ...typography.caption, color: settingsPalette.textSecondary },
});

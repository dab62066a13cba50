/*
 * Merges two sources, the refresh status and an optional load status, into one small strip with a
 * label, a percentage, a bar and sometimes a detail line. An active load takes precedence for the
 * label and rules out the error colour, while the progress is the larger of the two. When there is
 * nothing to show, the children are rendered in its place.
 */
import { memo, type ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { isTV } from '../../core/device/runtimePlatform';
import { settingsPalette } from '../../core/settings/settingsPalette';
import { radii, shadows, spacing, typography } from '../../core/theme/designTokens';
import { useHasLasted } from '../../core/waiting/useHasLasted';
import type { LibraryLoadStatus } from '../../providers/libraryLoadStatus';
import {
  getLibraryRefreshMessageKey,
  type LibraryRefreshStatus,
} from '../../state/loadStatus/libraryRefreshStatus';
import { textSize } from '../../tv/tokens/textSize';
import { useTvPlatformMetrics } from '../../tv/tokens/useTvPlatformMetrics';
import { StyleSheet, Text, View } from '../../ui/ui';
import { getLibraryLoadDetail, getLibraryLoadPhaseKey, toPercent } from './libraryLoadTexts';

export interface LibraryRefreshBannerProps {
  status: LibraryRefreshStatus;
  loadStatus?: LibraryLoadStatus;
  /** What has the place while there is nothing to tell. */
  children?: ReactNode;
}

/**
 * Tells that the library on screen is being brought up to date: in the header of a TV, over the foot of a phone. It
 * takes no room of its own, as the content would jump away under the focus whenever it comes and goes.
 */
export const LibraryRefreshBanner = memo(function LibraryRefreshBanner(props: LibraryRefreshBannerProps) {
  const { status, loadStatus } = props;
  const { t } = useTranslation();
  const { caption } = useTvPlatformMetrics().typography;
  // An inactive load counts as none from here on, except for the detail below, which reads
  // loadStatus itself.
  const load = loadStatus?.isActive ? loadStatus : null;
  // Either source is enough to ask for the strip; the hook has the last word. Every hook has to
  // stay above the early return that follows.
  const isShown = useHasLasted(status.isVisible || load !== null);
  if (!isShown) return props.children;
  // Refresh at 0.2 and load at 0.55 give 55. Without an active load, the refresh status alone
  // counts.
  const percent = toPercent(Math.max(status.progress, load?.progress ?? 0));
  const labelKey = load ? getLibraryLoadPhaseKey(load.phase) : getLibraryRefreshMessageKey(status.phase);
  // Null or undefined when there is nothing to tell; the detail line is then left out and the
  // label may run to two lines.
  const detail = loadStatus && getLibraryLoadDetail(loadStatus, t);
  // A failed refresh turns the border and the bar to the error colour only while no load is
  // active.
  const hasFailed = !load && (status.phase === 'error' || status.phase === 'full');
  const color = hasFailed ? settingsPalette.error : settingsPalette.primary;
  const size = isTV ? textSize(caption, 3) : typography.caption;
  // On a phone the strip lies over the content, so it ignores pointers and lets touches through to
  // what is beneath.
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
        <Text numberOfLines={detail ? 1 : 2} style={[styles.label, size]}>
          {t(labelKey)}
        </Text>
        <Text style={[styles.percent, size]}>{percent}%</Text>
      </View>
      <View style={styles.track}>
        <View style={[styles.fill, { width: `${percent}%`, backgroundColor: color }]} />
      </View>
      {detail && (
        <Text numberOfLines={1} style={[styles.detail, size]}>
          {detail}
        </Text>
      )}
    </View>
  );
});

/**
 * Used for both ends of the gradient below, which makes a flat layer of colour over the opaque
 * surface.
 */
const tint = settingsPalette.primaryLight;

const styles = StyleSheet.create({
  strip: {
    gap: 3,
    paddingHorizontal: spacing.md,
    borderWidth: 1,
    borderRadius: radii.md,
    // The tint alone would let the content below show through.
    backgroundColor: settingsPalette.surface,
    backgroundImage: `linear-gradient(${tint}, ${tint})`,
  },
  tv: { width: 360, flexShrink: 1, minWidth: 0, paddingVertical: 3 },
  mobile: {
    ...shadows.modal,
    position: 'absolute',
    right: spacing.md,
    bottom: spacing.md,
    left: spacing.md,
    paddingVertical: spacing.sm,
  },
  line: { flexDirection: 'row', justifyContent: 'space-between', gap: spacing.md },
  label: { flex: 1, minWidth: 0, color: settingsPalette.text, fontWeight: '700' },
  percent: { color: settingsPalette.text, fontVariant: ['tabular-nums'] },
  track: { height: 4, overflow: 'hidden', borderRadius: 2, backgroundColor: settingsPalette.divider },
  fill: { height: '100%', borderRadius: 2 },
  detail: { color: settingsPalette.textSecondary },
});

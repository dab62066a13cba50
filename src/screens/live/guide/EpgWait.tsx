import { type ReactNode, useEffect, useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import { settingsPalette } from '../../../core/settings/settingsPalette';
import { colors } from '../../../core/theme/colors';
import { spacing } from '../../../core/theme/designTokens';
import { useHasLasted } from '../../../core/waiting/useHasLasted';
import { getEpgProgramsForChannel } from '../../../library/epgLookup/epgLookupKeys';
import type { LibraryChannel } from '../../../library/libraryTypes';
import { useIPTVAppState, useIPTVEpgLibrary } from '../../../state';
import { LoadingSkeleton } from '../../../tv/kit';
import { isFocusNowhere, StyleSheet, Text, View } from '../../../ui/ui';
import { GuideLoadContext, useGuide } from './guideContext';

interface EpgWaitProps {
  /** Of the whole category. */
  channels: readonly LibraryChannel[];
  rowCount: number;
  /** The programmes of the rows in view are on their way. */
  isReading: boolean;
  /** The row that had the focus has gone. */
  onFocusLost(): void;
  children: ReactNode;
}

const SHORTEST_MS = 250;
const MOST_ROWS = 6;

/**
 * Stands in for the rows while a library loads and nothing is known yet of what is on. By itself: a load reports its
 * progress many times a second.
 */
export function EpgWait({ channels, rowCount, isReading, onFocusLost, children }: EpgWaitProps) {
  const { isLoading, isUpdating } = useIPTVAppState();
  const { epg, isGuideLoading } = useIPTVEpgLibrary();
  const isAtWork = isLoading || isUpdating;
  const isEpgPending = useMemo(
    () => isAtWork && !channels.some((channel) => getEpgProgramsForChannel(epg, channel).length > 0),
    [isAtWork, channels, epg],
  );
  const isShown = useHasLasted(isEpgPending, SHORTEST_MS);
  useEffect(() => {
    if (isShown && isFocusNowhere()) onFocusLost();
  }, [isShown, onFocusLost]);
  if (!isShown) {
    return <GuideLoadContext value={isReading || isGuideLoading}>{children}</GuideLoadContext>;
  }
  return Array.from({ length: Math.min(rowCount, MOST_ROWS) || MOST_ROWS }, (_, row) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: the rows are all the same
    <EmptyRow key={row} />
  ));
}

function EmptyRow() {
  const { sizes } = useGuide();
  const { t } = useTranslation();
  const { width, height } = sizes.previewLogo;
  return (
    <View style={[styles.row, { height: sizes.rowHeight }]}>
      <View style={[styles.channel, { width: sizes.channelWidth }]}>
        <LoadingSkeleton height={Math.max(24, height - 2)} width={width} />
        <LoadingSkeleton height={10} width={86} />
      </View>
      <View style={styles.programs}>
        <LoadingSkeleton height={32} width="48%" />
        <LoadingSkeleton height={22} width="28%" />
        <Text numberOfLines={1} style={[styles.label, sizes.time]}>
          {t('epgLoading')}
        </Text>
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    borderBottomWidth: 1,
    borderBottomColor: settingsPalette.surfaceSecondary,
  },
  channel: { justifyContent: 'center', gap: 6, paddingHorizontal: 11 },
  programs: { flex: 1, flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
  label: { position: 'absolute', right: spacing.sm, top: 2, color: colors.textMuted },
});

import { type ReactNode, useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import { spacing } from '../../core/theme/designTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import { LongWait } from '../../core/waiting/LongWait';
import { useIPTVAppState } from '../../state';
import { LoadingSkeleton, MediaEmptyState, MediaLoadingState } from '../../tv/kit';
import { FOCUS_OUTLINE_REACH, StyleSheet, View } from '../../ui/ui';
import type { LiveFocus } from './LiveFocus';
import type { LiveViewMode } from './useLiveViewMode';

interface NoChannelsProps {
  focus: LiveFocus;
  header: ReactNode;
  viewMode: LiveViewMode;
  /** The channels of the category are on their way out of the library. */
  isReading: boolean;
}

/** In place of the channels. By itself: a load reports its progress many times a second. */
export function NoChannels({ focus, header, isReading, viewMode }: NoChannelsProps) {
  const { t } = useTranslation();
  const { accent } = useTheme();
  const { isLoading } = useIPTVAppState();
  const isWaiting = isReading || isLoading;
  // The header stands in for the channels, and is there only now.
  useEffect(() => {
    if (!isWaiting) focus.list.serve();
  }, [isWaiting, focus]);
  if (isWaiting) {
    return <LongWait>{isLoading ? <LibraryToCome /> : <MediaLoadingState accent={accent} />}</LongWait>;
  }
  return (
    <>
      <View style={[styles.header, viewMode === 'list' && styles.inList]}>{header}</View>
      {viewMode === 'epg' ? (
        <MediaEmptyState icon="calendar-today" title={t('noChannelsInCategory')} />
      ) : (
        <MediaEmptyState icon="tv-off" title={t('noChannelsAvailable')} />
      )}
    </>
  );
}

/** While a provider's library is loaded for the first time, which can take minutes. */
const LibraryToCome = () => (
  <View style={styles.toCome}>
    <LoadingSkeleton height={18} width="82%" />
    <LoadingSkeleton height={72} width="92%" />
    <LoadingSkeleton height={72} width="92%" />
    <LoadingSkeleton height={72} width="76%" />
  </View>
);

const styles = StyleSheet.create({
  // Where it stands above channels.
  header: { paddingHorizontal: FOCUS_OUTLINE_REACH + 2 },
  inList: { paddingTop: FOCUS_OUTLINE_REACH + 2 },
  toCome: { flex: 1, gap: spacing.md, padding: spacing.lg, overflow: 'hidden' },
});

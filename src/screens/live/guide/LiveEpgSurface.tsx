import { type ReactNode, type Ref, useMemo, useState } from 'react';
import { isTV } from '../../../core/device/runtimePlatform';
import type { PublishedValue } from '../../../core/publishedValue';
import { clock } from '../../../native/clock';
import { useTvPlatformMetrics } from '../../../tv/tokens/useTvPlatformMetrics';
import { AnimatedValue, type FixedListElement, useWindowFacts } from '../../../ui/ui';
import type { LiveChannel } from '../LiveChannelList';
import { EpgTimelineTV } from './EpgTimelineTV';
import { GuideView } from './GuideView';
import { type Guide, GuideContext } from './guideContext';
import { resolveGuideSizes } from './guideSizes';
import type { GuideChannels } from './useGuideChannels';

export interface LiveEpgSurfaceProps extends Omit<GuideChannels, 'canShow'> {
  ref: Ref<FixedListElement>;
  /** All that are loaded of the category. */
  channels: readonly LiveChannel[];
  hasMore: boolean;
  isLoadingMore: boolean;
  loadMore(): void;
  header?: ReactNode;
  /** The row that had the focus last. */
  focusedChannelId: PublishedValue<string | null>;
}

/** The channels of a category over the hours and days. */
export function LiveEpgSurface(props: LiveEpgSurfaceProps) {
  const { width, height } = useWindowFacts();
  const { densityProfile } = useTvPlatformMetrics();
  const sizes = resolveGuideSizes({ isTV, densityProfile, width, height });
  const [openedAt] = useState(clock.now);
  const guide = useMemo<Guide>(() => {
    const scrollX = new AnimatedValue(0);
    return { scrollX, sizes, view: new GuideView(openedAt, sizes.pixelsPerMinute, scrollX) };
  }, [sizes, openedAt]);
  return (
    <GuideContext value={guide}>
      <EpgTimelineTV key={sizes.rowHeight} {...props} openedAt={openedAt} />
    </GuideContext>
  );
}

import { useEffect, useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { resolveShownPrograms } from '../../browse/resolveShownPrograms';
import { useNoGuideText } from '../../browse/useNoGuideText';
import { normalizeDisplayText } from '../../core/displayText/normalizeDisplayText';
import type { PublishedValue } from '../../core/publishedValue';
import { formatTimeOfDay } from '../../core/timing/formatTimeOfDay';
import { resolveChannelListFocusedChannelId } from '../../library/channelList/channelListDecisions';
import { getEpgProgramsForChannel } from '../../library/epgLookup/epgLookupKeys';
import { clock } from '../../native/clock';
import { useIPTVEpgLibrary, useIPTVPlayback, useIPTVProfiles } from '../../state';
import { TvPreviewPanel } from '../../tv/kit';
import type { LiveChannel } from './LiveChannelList';
import { useLiveClock } from './useLiveClock';

interface LivePreviewProps {
  channels: readonly LiveChannel[];
  categoryTitle?: string;
  focusedChannelId: PublishedValue<string | null>;
}

/** Longer than a remote takes from one repeat of a held key to the next. */
const REPEAT_MS = 150;

/** The value, but while it changes with each repeat of a held key the last one that people could look at. */
function useRestingValue<T>({ get, subscribe }: PublishedValue<T>): T {
  const [value, setValue] = useState(get);
  useEffect(() => {
    let changedAt = Number.NEGATIVE_INFINITY;
    let stopWaiting = () => {};
    const unsubscribe = subscribe(() => {
      const now = clock.monotonicNow();
      const isHeld = now - changedAt < REPEAT_MS;
      changedAt = now;
      stopWaiting();
      if (isHeld) stopWaiting = clock.setTimer(() => setValue(get), REPEAT_MS);
      else setValue(get);
    });
    setValue(get);
    return () => {
      stopWaiting();
      unsubscribe();
    };
  }, [get, subscribe]);
  return value;
}

/** More of the channel that has the focus. By itself: a key press must not draw the list again. */
export function LivePreview({ channels, categoryTitle, focusedChannelId }: LivePreviewProps) {
  const { t } = useTranslation();
  const { epg } = useIPTVEpgLibrary();
  const { isAllProvidersScope } = useIPTVProfiles();
  const { currentStream } = useIPTVPlayback();
  const nowMs = useLiveClock();
  const currentFocusedChannelId = useRestingValue(focusedChannelId);
  const channelIds = useMemo(() => channels.map(({ id }) => id), [channels]);
  const channelId = resolveChannelListFocusedChannelId({
    channelIds,
    // What plays in the small player counts only until people have chosen a row.
    currentStreamId: currentFocusedChannelId ? null : currentStream?.id,
    currentFocusedChannelId,
  });
  const channel = channels.find(({ id }) => id === channelId);
  const noGuide = useNoGuideText(channelId ?? undefined);
  const programs = channel ? getEpgProgramsForChannel(epg, channel) : [];
  const shown = resolveShownPrograms(programs, nowMs);
  const { currentProgram: current, nextProgram: next } = shown ?? {};
  const times = current && `${formatTimeOfDay(current.start)} - ${formatTimeOfDay(current.end)}`;
  return (
    <TvPreviewPanel
      description={current ? normalizeDisplayText(current.title) || noGuide : undefined}
      eyebrow={categoryTitle ?? t('channels')}
      footer={
        next
          ? `${t('focusPreviewNext')}: ${formatTimeOfDay(next.start)} - ${normalizeDisplayText(next.title)}`
          : undefined
      }
      imageResizeMode="contain"
      imageUri={channel?.logo?.startsWith('http') ? channel.logo : null}
      isChannelLogo
      meta={times ? `${t('nowPlaying')} · ${times}` : next ? undefined : noGuide}
      progress={shown?.progressPercent}
      providerName={isAllProvidersScope ? channel?.providerName : undefined}
      title={channel?.name ?? t('channels')}
    />
  );
}

import { useCallback, useMemo, useState, useSyncExternalStore } from 'react';
import { useEpgLazyWindowRecords } from '../../../browse/epgWindow/useEpgLazyWindowRecords';
import { useIPTVGuide } from '../../../state';
import type { LiveChannel } from '../LiveChannelList';
import type { GuideView } from './GuideView';

const HOUR_MS = 3_600_000;
/** Programmes are loaded for whole blocks of rows: with each step down they would be loaded anew. */
const BLOCK = 10;
const MARGIN = 4;

/** The programmes of the rows and hours near the view. Tell `showRows` which rows can be seen. */
export function useGuidePrograms(channels: readonly LiveChannel[], view: GuideView) {
  const { epg, loadEpgWindowForChannels } = useIPTVGuide();
  const { startX, endX } = useSyncExternalStore(view.window.subscribe, view.window.get);
  const [rows, setRows] = useState({ first: 0, end: BLOCK });
  const showRows = useCallback((visible: { first: number; last: number }) => {
    const first = Math.max(0, Math.floor((visible.first - MARGIN) / BLOCK) * BLOCK);
    const end = Math.ceil((visible.last + 1 + MARGIN) / BLOCK) * BLOCK;
    setRows((before) => (before.first === first && before.end === end ? before : { first, end }));
  }, []);
  // The list may have become shorter than it was scrolled.
  const { first, end } = rows.first < channels.length ? rows : { first: 0, end: BLOCK };
  const shown = useMemo(() => channels.slice(first, end), [channels, first, end]);
  const channelSignature = useMemo(
    () =>
      JSON.stringify(
        shown.map(({ providerId, id, tvgId, epgChannelId }) => [providerId, id, tvgId, epgChannelId]),
      ),
    [shown],
  );
  const { records, isReading } = useEpgLazyWindowRecords({
    epg,
    channels: shown,
    channelSignature,
    load: loadEpgWindowForChannels,
    startMs: view.timeAt(startX) - HOUR_MS,
    endMs: view.timeAt(endX) + (endX > 0 ? HOUR_MS : -HOUR_MS),
  });
  return { records, isReading, showRows, isNearEnd: end + BLOCK >= channels.length };
}

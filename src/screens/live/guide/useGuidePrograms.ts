import { useCallback, useMemo, useRef, useState, useSyncExternalStore } from 'react';
import { useEpgLazyWindowRecords } from '../../../browse/epgWindow/useEpgLazyWindowRecords';
import type { LibraryChannel } from '../../../library/libraryTypes';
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
  const seen = useRef({ first: 0, last: 0 });
  const showRows = useCallback((visible: { first: number; last: number }) => {
    seen.current = visible;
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
  const load = useCallback<typeof loadEpgWindowForChannels>(
    (wanted, startMs, endMs, options) => {
      const rowsAway = (channel: LibraryChannel) => {
        const row = first + wanted.indexOf(channel);
        return Math.max(0, seen.current.first - row, row - seen.current.last);
      };
      return loadEpgWindowForChannels(wanted, startMs, endMs, { ...options, rowsAway });
    },
    [loadEpgWindowForChannels, first],
  );
  const { records, isReading } = useEpgLazyWindowRecords({
    epg,
    channels: shown,
    channelSignature,
    load,
    startMs: view.timeAt(startX) - HOUR_MS,
    endMs: view.timeAt(endX) + (endX > 0 ? HOUR_MS : -HOUR_MS),
  });
  return { records, isReading, showRows, isNearEnd: end + BLOCK >= channels.length };
}

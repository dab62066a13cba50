import { useEffect, useMemo, useState, useSyncExternalStore } from 'react';
import { getRelevantEpgKeysForChannels } from '../../library/epgLookup/epgLookupKeys';
import type { EpgRecord } from '../../library/epgTypes';
import { EpgWindowLoader, type EpgWindowRequest, NO_EPG } from './EpgWindowLoader';
import { getUncoveredEpgWindowRanges, mergeEpgVisibleWindow } from './epgWindowRecords';

interface EpgLazyWindowInput extends Omit<EpgWindowRequest, 'window' | 'revision'> {
  /** The guide in memory: shown until more is loaded. */
  epg: EpgRecord;
  startMs: number;
  endMs: number;
}

/** The programmes of these channels in this time, and whether more is on its way. */
export function useEpgLazyWindowRecords(input: EpgLazyWindowInput) {
  const { epg, channels, channelSignature, startMs, endMs, load } = input;
  const [loader] = useState(() => new EpgWindowLoader());
  const window = useMemo(() => ({ startMs, endMs }), [startMs, endMs]);
  useEffect(() => {
    loader.show({ channels, channelSignature, window, revision: epg, load });
    return () => loader.close();
  }, [loader, channels, channelSignature, window, epg, load]);
  const loaded = useSyncExternalStore(loader.loaded.subscribe, loader.loaded.get);
  const isCurrent = loaded.revision === epg;
  const isOfShown = loaded.channelSignature === channelSignature;
  const records = useMemo(() => {
    const keys = getRelevantEpgKeysForChannels(channels);
    const known = mergeEpgVisibleWindow(epg, isCurrent ? loaded.records : NO_EPG, keys, window);
    if (isCurrent || !isOfShown) return known;
    // While a portal is asked, news come every few seconds: the rows keep what they show until these are read.
    return Object.assign(known, mergeEpgVisibleWindow(loaded.records, NO_EPG, keys, window));
  }, [channels, epg, isCurrent, isOfShown, loaded, window]);
  const isReading =
    !isCurrent || !isOfShown || getUncoveredEpgWindowRanges(window, loaded.answered).length > 0;
  return { records, isReading };
}

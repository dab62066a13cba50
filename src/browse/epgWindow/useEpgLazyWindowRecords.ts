import { useEffect, useMemo, useState, useSyncExternalStore } from 'react';
import { getRelevantEpgKeysForChannels } from '../../library/epgLookup/epgLookupKeys';
import type { EpgRecord } from '../../library/epgTypes';
import { EpgWindowLoader, type EpgWindowRequest, NO_EPG } from './EpgWindowLoader';
import { mergeEpgVisibleWindow } from './epgWindowRecords';

interface EpgLazyWindowInput extends Omit<EpgWindowRequest, 'window' | 'revision'> {
  /** The guide in memory: shown until more is loaded. */
  epg: EpgRecord;
  startMs: number;
  endMs: number;
}

/** The programmes of these channels in this time. */
export function useEpgLazyWindowRecords(input: EpgLazyWindowInput): EpgRecord {
  const { epg, channels, channelSignature, startMs, endMs, load } = input;
  const [loader] = useState(() => new EpgWindowLoader());
  const window = useMemo(() => ({ startMs, endMs }), [startMs, endMs]);
  useEffect(() => {
    loader.show({ channels, channelSignature, window, revision: epg, load });
    return () => loader.close();
  }, [loader, channels, channelSignature, window, epg, load]);
  const loaded = useSyncExternalStore(loader.loaded.subscribe, loader.loaded.get);
  return useMemo(() => {
    const keys = getRelevantEpgKeysForChannels(channels);
    return mergeEpgVisibleWindow(epg, loaded.revision === epg ? loaded.records : NO_EPG, keys, window);
  }, [channels, epg, loaded, window]);
}

import { useEffect, useMemo, useState, useSyncExternalStore } from 'react';
import type { EpgRecord } from '../../library/epgTypes';
import { EMPTY_EPG, type NowNextInput, NowNextPublisher, UNREAD_EPG } from './NowNextPublisher';

export interface NowNextOptions extends Omit<NowNextInput, 'isResetting'> {
  fallbackEpg?: EpgRecord;
  isResetting?: boolean;
}

/** Now and next of every channel in scope, by scoped channel key. `UNREAD_EPG` until they have been read. */
export function useIptvNowNextEpg({
  profiles,
  scope,
  sourceRevision,
  fallbackEpg = EMPTY_EPG,
  isResetting = false,
}: NowNextOptions): EpgRecord {
  const [publisher] = useState(() => new NowNextPublisher());
  const input = useMemo(
    () => ({ profiles, scope, sourceRevision, isResetting }),
    [profiles, scope, sourceRevision, isResetting],
  );
  useEffect(() => publisher.follow(input, fallbackEpg), [publisher, input, fallbackEpg]);
  const published = useSyncExternalStore(publisher.published.subscribe, publisher.published.get);
  return published.input === input && !isResetting ? published.epg : UNREAD_EPG;
}

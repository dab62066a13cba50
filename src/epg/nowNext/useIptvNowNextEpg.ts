import { useEffect, useMemo, useState } from 'react';
import { usePublished } from '../../core/usePublished';
import type { EpgRecord } from '../../library/epgTypes';
import { profilesInScope } from '../../library/scoping/libraryScope';
import type { ChannelPrograms } from '../channels/ChannelPrograms';
import { EMPTY_EPG, type NowNextInput, NowNextPublisher, UNREAD_EPG } from './NowNextPublisher';

export interface NowNextOptions extends Omit<NowNextInput, 'isResetting'> {
  fallbackEpg?: EpgRecord;
  isResetting?: boolean;
  followNews?: ChannelPrograms['subscribe'];
}

/** Now and next of every channel in scope, by scoped channel key. `UNREAD_EPG` until they have been read. */
export function useIptvNowNextEpg({
  profiles,
  scope,
  sourceRevision,
  fallbackEpg = EMPTY_EPG,
  isResetting = false,
  followNews,
}: NowNextOptions): EpgRecord {
  const [publisher] = useState(() => new NowNextPublisher());
  // Every load of a library makes new records of the same profiles: their guides need not be read again.
  const ids = JSON.stringify(profilesInScope(profiles, scope).map(({ id }) => id));
  // biome-ignore lint/correctness/useExhaustiveDependencies: the ids stand for profiles and scope.
  const input = useMemo(
    () => ({ profiles, scope, sourceRevision, isResetting }),
    [ids, sourceRevision, isResetting],
  );
  // biome-ignore lint/correctness/useExhaustiveDependencies: another guide comes with another revision.
  useEffect(() => publisher.follow(input, fallbackEpg, followNews), [publisher, input]);
  const published = usePublished(publisher.published);
  return published.input === input && !isResetting ? published.epg : UNREAD_EPG;
}

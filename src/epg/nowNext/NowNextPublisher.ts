import { createPublishedValue } from '../../core/publishedValue';
import type { EpgRecord } from '../../library/epgTypes';
import type { LibraryScope } from '../../library/libraryTypes';
import { profilesInScope } from '../../library/scoping/libraryScope';
import { appLifecycle } from '../../native/appLifecycle';
import type { Off } from '../../native/off';
import type { ChannelPrograms } from '../channels/ChannelPrograms';
import { NowNextCycle } from './NowNextCycle';

/** Shared, so that an empty guide never looks like a change. */
export const EMPTY_EPG: EpgRecord = Object.freeze(Object.create(null));

/** As empty, but nobody has looked yet. */
export const UNREAD_EPG: EpgRecord = Object.freeze(Object.create(null));

/** What now and next are worked out for. */
export interface NowNextInput {
  profiles: readonly { id: string }[];
  scope: LibraryScope;
  /** Replaced whenever a guide was loaded. */
  sourceRevision: unknown;
  /** While guides are being removed, nothing is read. */
  isResetting: boolean;
}

/** Keeps the running and the next programme of every channel in scope, and reads them anew when one of them ends. */
export class NowNextPublisher {
  /** `input` tells what the record belongs to: it is outdated as soon as that has changed. */
  readonly published = createPublishedValue<{ input?: NowNextInput; epg: EpgRecord }>({ epg: EMPTY_EPG });

  /**
   * Goes on until the returned function is called. `fallbackEpg` serves while the database cannot, and `followNews` tells of
   * channels that were added to a guide.
   */
  follow(
    input: NowNextInput,
    fallbackEpg: EpgRecord = EMPTY_EPG,
    followNews?: ChannelPrograms['subscribe'],
  ): Off {
    if (input.isResetting) return () => {};
    const publish = (epg: EpgRecord) =>
      this.published.set({ input, epg: Object.keys(epg).length > 0 ? epg : EMPTY_EPG });
    const cycle = new NowNextCycle(profilesInScope(input.profiles, input.scope), fallbackEpg, publish);
    const unsubscribe = appLifecycle.subscribe((state) => {
      if (state === 'active') void cycle.refresh();
    });
    const stopNews = followNews?.((profileId, channelKeys) => cycle.readAgain(profileId, channelKeys));
    void cycle.refresh();
    return () => {
      unsubscribe();
      stopNews?.();
      cycle.end();
    };
  }
}

import { createPublishedValue } from '../core/publishedValue';
import { EMPTY_EPG } from '../epg/nowNext/NowNextPublisher';
import type { EpgRecord } from '../library/epgTypes';

/** The guides in memory. */
export class Guides {
  /** Of the current profile. */
  readonly current = createPublishedValue<EpgRecord>(EMPTY_EPG);
  readonly byProfile = createPublishedValue<ReadonlyMap<string, EpgRecord>>(new Map());
  /** How often a stored guide has grown since it was loaded. */
  readonly growth = createPublishedValue(0);

  readonly tellGrowth = (): void => this.growth.set(this.growth.get() + 1);

  readonly clearCurrent = (): void => this.current.set(EMPTY_EPG);

  forget(profileId: string): void {
    const guides = new Map(this.byProfile.get());
    if (guides.delete(profileId)) this.byProfile.set(guides);
  }

  forgetAll(): void {
    this.byProfile.set(new Map());
  }
}

import type { ProviderProfile } from '../../core/providerProfile';
import type { EpgRecord } from '../../library/epgTypes';
import type { LibraryChannel } from '../../library/libraryTypes';
import type { LibraryLoadProgress } from '../../providers/libraryLoadTypes';
import type { XtreamBatchState } from '../xtream/loadXtreamBatchEpg';

export interface EpgLoadOptions extends Partial<XtreamBatchState> {
  profile: ProviderProfile;
  /** None: all of the profile, as far as its library is stored. */
  channels: readonly LibraryChannel[];
  /** Asks every source anew. */
  forceUpdate?: boolean;
  /** A stored guide of any age will do. */
  preferCache?: boolean;
  signal?: AbortSignal;
  /** False once nobody wants the load any more. */
  shouldContinue?(): boolean;
  onProgress?(progress: LibraryLoadProgress): void;
  /** Guide documents that are loaded for every provider. */
  additionalEpgUrls?: readonly string[];
  missing?: MissingEpgSources;
}

/** The sources that the last load has missed: the others need not be asked again for their sake. */
export interface MissingEpgSources {
  ids: readonly string[];
  /** It is time to ask them again. Until then a guide without them counts as whole. */
  areDue: boolean;
}

interface EpgLoadFacts {
  /** The sources were published or found unchanged. */
  successfulCheck?: boolean;
  contentChanged?: boolean;
  published?: boolean;
  /** Sources that failed or were too large. */
  sourceFailures?: number;
  missingSourceIds?: readonly string[];
  /** The wait that the last failing server asked for. */
  retryAfterMs?: number;
  /** The guide did not fit on the disk. */
  foundNoRoom?: boolean;
  /** The overall deadline ended the load. */
  failureReason?: 'deadline';
}

/** Show `data` in place of the present guide. */
export interface LoadedEpg extends EpgLoadFacts {
  status: 'loaded';
  source: 'db-cache-hit' | 'db-cache-fallback' | 'stalker-api' | 'xtream-batch' | 'xmltv-sqlite-stream';
  /** The initial window of the first channels; all else is read as it is needed. */
  data: EpgRecord;
  /** The guide was published, but reading it back failed: `data` is empty. */
  hydrationFailed?: boolean;
  /** To be run after the load; it may fail. */
  afterApply?(): Promise<void>;
  reason?: undefined;
}

/** Keep the present guide; a stale load matters to nobody. */
export interface KeptEpg extends EpgLoadFacts {
  status: 'unchanged' | 'stale';
  reason?: 'no-source' | 'failed' | 'partial' | 'not-modified' | 'rate-limited';
  source?: undefined;
}

export type EpgLoadResult = LoadedEpg | KeptEpg;

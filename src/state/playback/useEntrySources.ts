import { useMemo } from 'react';
import type { EpgController } from '../../epg/controller/EpgController';
import { useIPTVGuide, useIPTVLibraryAccess, useIPTVProviderDataActions } from '../contexts/iptvContexts';
import type { LibraryAccess } from '../libraryAccess/LibraryAccess';
import type { ProviderDataActions } from '../providerData/ProviderDataActions';

/** Whoever knows where favourites and watched items lie now. */
export interface EntrySources
  extends Pick<LibraryAccess, 'getChannelById' | 'getMovieById'>,
    Pick<ProviderDataActions, 'getSeriesDetails'>,
    Pick<EpgController, 'getCatchupUrl'> {}

/** The same object for as long as its functions are the same. */
export function useEntrySources(): EntrySources {
  const { getChannelById, getMovieById } = useIPTVLibraryAccess();
  const { getSeriesDetails } = useIPTVProviderDataActions();
  const { getCatchupUrl } = useIPTVGuide();
  return useMemo(
    () => ({ getChannelById, getMovieById, getSeriesDetails, getCatchupUrl }),
    [getChannelById, getMovieById, getSeriesDetails, getCatchupUrl],
  );
}

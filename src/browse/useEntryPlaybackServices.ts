import { useEffect, useMemo, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { navigateToPlayer, useEntrySources, useIPTVLibraryAccess, useIPTVPlayback } from '../state';
import { showAlert, useNavigation } from '../ui/ui';
import type { EntryPlaybackServices } from './createEntryPlayback';

/** The same object for as long as its functions are the same. */
export function useEntryPlaybackServices(isActive: boolean): EntryPlaybackServices {
  const { t } = useTranslation();
  const { playStream } = useIPTVPlayback();
  const { getProviderLibraryCounts } = useIPTVLibraryAccess();
  const sources = useEntrySources();
  const navigation = useNavigation();
  // A provider may take seconds to say where an episode lies. Whoever has gone on by then is not pulled away.
  const isHere = useRef(isActive);
  useEffect(() => {
    isHere.current = isActive;
    return () => {
      isHere.current = false;
    };
  }, [isActive]);
  return useMemo(
    () => ({
      ...sources,
      getProviderLibraryCounts,
      playStream: (stream) => isHere.current && playStream(stream),
      openPlayer: (params) => navigateToPlayer(navigation, params),
      openDetails: (params) => isHere.current && navigation.navigate('MediaInfo', params),
      tellChannelMissing(hasOthers) {
        if (!isHere.current) return;
        if (hasOthers) showAlert(t('media.channelGoneTitle'), t('media.channelGone'));
        else showAlert(t('noChannelsAvailable'), t('media.channelsToCome'));
      },
    }),
    [sources, getProviderLibraryCounts, playStream, navigation, t],
  );
}

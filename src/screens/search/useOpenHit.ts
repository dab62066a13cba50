import { useEffect, useEffectEvent, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { MediaInfoRouteParams } from '../../core/routeParams';
import { channelToPlaybackStream } from '../../library/playback/channelToPlaybackStream';
import { navigateToPlayer, useIPTVPlayback, useIPTVProfiles } from '../../state';
import { showAlert, useIsFocused, useNavigation } from '../../ui/ui';
import { itemOfHit, type SearchHit } from './SearchHit';

/** Plays a channel, shows a title, and asks before it changes to another provider for it. */
export function useOpenHit(isActive: boolean): (hit: SearchHit) => void {
  const { t } = useTranslation();
  const navigation = useNavigation();
  const { playStream } = useIPTVPlayback();
  const { profiles, currentProfile, isAllProvidersScope, setLibraryScope, loadProfile } = useIPTVProfiles();
  /** Its provider is on the way. */
  const [waiting, setWaiting] = useState<{ hit: SearchHit; hasLoadEnded: boolean } | null>(null);

  function open(hit: SearchHit): void {
    const { resultKey: returnContentKey, name, cover, streamUrl, __profileId: providerId } = hit;
    const way = { returnTab: 'search', returnContentKey } as const;
    if (hit.mediaType === 'movie' || hit.mediaType === 'series') {
      const type = hit.mediaType === 'movie' ? 'vod' : 'series';
      const params: MediaInfoRouteParams = {
        ...way,
        id: hit.id,
        type,
        title: name,
        cover,
        streamUrl,
        providerId,
      };
      navigation.navigate('MediaInfo', params);
      return;
    }
    if (!hit.url && !hit.playbackLocator) return;
    playStream(channelToPlaybackStream(itemOfHit(hit)));
    navigateToPlayer(navigation, { ...way, returnScreen: 'Home' });
  }

  const openWaiting = useEffectEvent((hit: SearchHit) => {
    setWaiting(null);
    open(hit);
  });
  // The whole guide of a provider can take minutes; its titles are there before.
  const isThere = waiting?.hasLoadEnded || waiting?.hit.__profileId === currentProfile?.id;
  // It would open over what people have turned to meanwhile.
  const isAwaited = useIsFocused() && isActive;
  useEffect(() => {
    if (!waiting) return;
    if (!isAwaited) setWaiting(null);
    else if (isThere) openWaiting(waiting.hit);
  }, [waiting, isAwaited, isThere]);

  return (hit) => {
    if (hit.__isCurrentProfile) return open(hit);
    const profile = profiles.find(({ id }) => id === hit.__profileId);
    if (!profile) return showAlert(t('error'), t('search.crossProfileMissing'));
    const change = () => {
      if (!isAllProvidersScope) setLibraryScope({ type: 'profile', profileId: profile.id });
      setWaiting({ hit, hasLoadEnded: false });
      loadProfile(profile).then(
        () => setWaiting((latest) => (latest?.hit === hit ? { hit, hasLoadEnded: true } : latest)),
        () => {
          setWaiting(null);
          showAlert(t('error'), t('welcome.errorLoadFailed'));
        },
      );
    };
    const message = t('search.crossProfileMessage', { name: hit.name, provider: hit.__profileName });
    showAlert(t('search.crossProfileTitle'), message, [
      { text: t('cancel'), style: 'cancel' },
      { text: t('search.crossProfileConfirm'), onPress: change },
    ]);
  };
}

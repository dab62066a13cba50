import { useSyncExternalStore } from 'react';
import { useTranslation } from 'react-i18next';
import { followAwaitedGuides, isGuideAwaited } from '../epg/channels/awaitedGuides';
import { useIPTVEpgLibrary } from '../state';

/** In the place of a programme: there is none, or it may still come. */
export function useNoGuideText(channelId = ''): string {
  const { t } = useTranslation();
  const { isGuideLoading } = useIPTVEpgLibrary();
  const isAwaited = useSyncExternalStore(followAwaitedGuides, () => isGuideAwaited(channelId));
  return t(isGuideLoading || isAwaited ? 'epgLoading' : 'focusPreviewNoEpg');
}

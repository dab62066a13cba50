/*
 * Turns links from the launcher into a screen or a playing stream, and draws nothing itself. The
 * first effect keeps the newest link that can be parsed; the second looks its item up once the
 * navigation is ready, and again whenever the library or the sources change. A link is cleared
 * when its action is found, so it opens once.
 */
import { useEffect, useState } from 'react';
import { logger } from '../core/logging/logger';
import { links } from '../native/links';
import { navigateToPlayer, useEntrySources, useIPTVCollections, useIPTVPlayback } from '../state';
import { parseTvTopShelfUrl, type TvTopShelfLink } from '../state/launcher/parseTvTopShelfUrl';
import { resolveTvTopShelfAction } from '../state/launcher/resolveTvTopShelfAction';
import { rootNavigation } from '../ui/ui';

/**
 * Opens what was chosen in the launcher's row. A link waits until its item can be found: at the start of the app the
 * library is not there yet.
 */
export function TopShelfDeepLinkHandler({ navigationReady }: { navigationReady: boolean }) {
  const [link, setLink] = useState<TvTopShelfLink | null>(null);
  const sources = useEntrySources();
  const { recentlyWatched, favorites } = useIPTVCollections();
  const { playStream } = useIPTVPlayback();

  useEffect(() => {
    const take = (url: string | null) => {
      const parsed = url ? parseTvTopShelfUrl(url) : null;
      // A link that cannot be parsed leaves a waiting one in place.
      if (parsed) setLink(parsed);
    };
    // Subscribes before asking for the link that started the app, so that none arriving in between
    // is missed.
    const off = links.subscribe(take);
    links.getInitialUrl().then(take, () => {});
    return off;
  }, []);

  useEffect(() => {
    if (!navigationReady || !link) return;
    // Each run has its own flag, so a lookup begun with older data cannot act after a newer run
    // has started.
    let isCurrent = true;
    resolveTvTopShelfAction(link, { recentlyWatched, favorites, ...sources }).then(
      (action) => {
        // Without an action the link stays, and the next change of the library tries it again.
        if (!isCurrent || !action) return;
        // Cleared before opening; otherwise playback that changes the recently watched items would
        // run the effect again with the same link.
        setLink(null);
        if (action.type === 'media-info') return rootNavigation.navigate('MediaInfo', action.params);
        const { focusChannelId, title, returnTab } = action;
        // The player opens only if the stream was accepted.
        if (playStream(action.stream))
          navigateToPlayer(rootNavigation, { focusChannelId, title, returnTab, returnScreen: 'Home' });
      },
      (error) => logger.warn('[Links] An item could not be looked up', error),
    );
    return () => {
      isCurrent = false;
    };
  }, [navigationReady, link, recentlyWatched, favorites, sources, playStream]);
  return null;
}

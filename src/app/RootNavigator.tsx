import { useCallback, useState } from 'react';
import { PlayerSessionHost } from '../player/session/PlayerSessionHost';
import { PlayerSessionProvider } from '../player/session/PlayerSessionProvider';
import { NavigationStack } from '../ui/ui';
import { routes } from './routes';
import { TopShelfDeepLinkHandler } from './TopShelfDeepLinkHandler';

/** All screens of the app with the one player above them, and the links that lead into them. */
export function RootNavigator({ onReady }: { onReady?(): void }) {
  const [navigationReady, setNavigationReady] = useState(false);
  const reportReady = useCallback(() => {
    setNavigationReady(true);
    onReady?.();
  }, [onReady]);
  return (
    <PlayerSessionProvider>
      <TopShelfDeepLinkHandler navigationReady={navigationReady} />
      <NavigationStack onReady={reportReady} routes={routes}>
        <PlayerSessionHost />
      </NavigationStack>
    </PlayerSessionProvider>
  );
}

import { useCallback, useState } from 'react';
import { NavigationStack } from '../ui/ui';
import { routes } from './routes';
import { TopShelfDeepLinkHandler } from './TopShelfDeepLinkHandler';

/** All screens of the app, and the links that lead into them. */
export function RootNavigator({ onReady }: { onReady?(): void }) {
  const [navigationReady, setNavigationReady] = useState(false);
  const reportReady = useCallback(() => {
    setNavigationReady(true);
    onReady?.();
  }, [onReady]);
  return (
    <>
      <TopShelfDeepLinkHandler navigationReady={navigationReady} />
      <NavigationStack onReady={reportReady} routes={routes} />
    </>
  );
}

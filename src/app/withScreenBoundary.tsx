import type { ComponentType } from 'react';
import { useNavigation } from '../ui/ui';
import { ErrorBoundary } from './ErrorBoundary';

/** A screen that fails can be left for the home screen; the other screens and the player go on. */
export function withScreenBoundary<Props extends object>(Screen: ComponentType<Props>): ComponentType<Props> {
  function WithScreenBoundary(props: Props) {
    const navigation = useNavigation();
    const goHome = () => navigation.reset({ index: 0, routes: [{ name: 'Home' }] });
    return (
      <ErrorBoundary onFallbackBack={goHome}>
        <Screen {...props} />
      </ErrorBoundary>
    );
  }
  WithScreenBoundary.displayName = `WithScreenBoundary(${Screen.displayName || Screen.name || 'Screen'})`;
  return WithScreenBoundary;
}

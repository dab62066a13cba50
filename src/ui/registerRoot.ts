import { type ComponentType, createElement } from 'react';
import { createRoot } from 'react-dom/client';

/** Shows the app in the page. Components are not evaluated twice in development: some take a token when they are. */
export function registerRoot(component: ComponentType): void {
  // The boundary that catches a failure logs it; React would print it too, with the logins that it may hold.
  const root = createRoot(document.getElementById('root')!, { onCaughtError() {} });
  root.render(createElement(component));
}

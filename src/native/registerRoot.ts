import { type ComponentType, createElement } from 'react';
import { createRoot } from 'react-dom/client';

/** Shows the app in the page. Components are not evaluated twice in development: some take a token when they are. */
export function registerRoot(component: ComponentType): void {
  createRoot(document.getElementById('root')!).render(createElement(component));
}

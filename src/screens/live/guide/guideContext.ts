import { createContext, useContext } from 'react';
import type { AnimatedValue } from '../../../ui/ui';
import type { GuideView } from './GuideView';
import type { GuideSizes } from './guideSizes';

/** What the parts of the guide share. It never changes while the guide is open. */
export interface Guide {
  view: GuideView;
  scrollX: AnimatedValue;
  sizes: GuideSizes;
}

export const GuideContext = createContext<Guide | null>(null);
export const useGuide = () => useContext(GuideContext) as Guide;

/** A guide is being loaded: what is missing may still come. */
export const GuideLoadContext = createContext(false);

/** For what lies on the timeline. */
export const followTimeline = (x: number) => ({ transform: `translateX(${-x}px)` });

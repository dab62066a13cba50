/*
 * Looks up fixed header measures for the surface class that width and TV flag give, by the same
 * rule as the category pane, so the two change class at the same width.
 */
import { type MediaSurfaceClass, resolveMediaSurfaceClass } from './mediaCategoryMetrics';

const MEASURES = {
  tv: {
    minHeight: 72,
    paddingTop: 0,
    paddingHorizontal: 32,
    titleFontSize: 28,
    titleLineHeight: 32,
    actionSize: 48,
    tabRailMinHeight: 64,
    tabPaddingVertical: 8,
    tabPaddingHorizontal: 20,
  },
  tablet: {
    minHeight: 58,
    paddingTop: 0,
    paddingHorizontal: 20,
    titleFontSize: 25,
    titleLineHeight: 30,
    actionSize: 40,
    tabRailMinHeight: 56,
    tabPaddingVertical: 8,
    tabPaddingHorizontal: 20,
  },
  phone: {
    minHeight: 52,
    paddingTop: 0,
    paddingHorizontal: 16,
    titleFontSize: 24,
    titleLineHeight: 29,
    actionSize: 38,
    tabRailMinHeight: 52,
    tabPaddingVertical: 6,
    tabPaddingHorizontal: 16,
  },
};

/**
 * Typed from the tv entry, so the three tables need the same keys: one added to tv alone would no
 * longer fit the return type.
 */
export type MediaHeaderMetrics = (typeof MEASURES)['tv'] & { surface: MediaSurfaceClass };

/** The measures of a media screen's header bar. */
export function resolveMediaHeaderMetrics(window: { width: number; isTV: boolean }): MediaHeaderMetrics {
  const surface = resolveMediaSurfaceClass(window);
  return { surface, ...MEASURES[surface] };
}

// Lengths are layout units, times milliseconds.
import { colors } from './colors';

export const spacing = { xs: 4, sm: 8, md: 12, lg: 16, xl: 20, xxl: 24, xxxl: 32, huge: 48 } as const;

export const radii = { sm: 8, md: 12, lg: 16, xl: 20, xxl: 28, pill: 999 } as const;

/** A card on the page, and a plate on a card. */
export const surfaces = {
  card: { borderWidth: 1, borderColor: colors.borderSoft, backgroundColor: colors.surface },
  plate: { borderWidth: 1, borderColor: colors.border, backgroundColor: colors.elevated },
} as const;

/** The smallest things to touch or to focus. */
export const targets = {
  mobile: { minSize: 44 },
  tv: { minHeight: 72, minWidth: 120 },
} as const;

export const typography = {
  display: { fontSize: 56, fontWeight: '900', letterSpacing: -1.2, lineHeight: 60 },
  headline: { fontSize: 28, fontWeight: '800', letterSpacing: -0.5, lineHeight: 32 },
  title: { fontSize: 22, fontWeight: '700', letterSpacing: -0.2, lineHeight: 26 },
  subtitle: { fontSize: 17, fontWeight: '600', letterSpacing: 0, lineHeight: 22 },
  body: { fontSize: 15, fontWeight: '500', lineHeight: 22 },
  caption: { fontSize: 13, fontWeight: '500', lineHeight: 17 },
  eyebrow: { fontSize: 11, fontWeight: '700', letterSpacing: 1.6, textTransform: 'uppercase' },
  // Few computers have Menlo; without a second name they would show a serif face.
  mono: { fontSize: 12, letterSpacing: 0.4, fontFamily: 'Menlo, monospace' },
  section: { fontSize: 13, fontWeight: '700', letterSpacing: 1.1, textTransform: 'uppercase' },
} as const;

export const shadows = {
  card: {
    shadowColor: '#000',
    shadowOpacity: 0.4,
    shadowRadius: 16,
    shadowOffset: { width: 0, height: 8 },
    elevation: 6,
  },
  modal: {
    shadowColor: '#000',
    shadowOpacity: 0.6,
    shadowRadius: 32,
    shadowOffset: { width: 0, height: 16 },
    elevation: 16,
  },
  poster: {
    shadowColor: '#000',
    shadowOpacity: 0.5,
    shadowRadius: 12,
    shadowOffset: { width: 0, height: 6 },
    elevation: 8,
  },
} as const;

export const timing = { instant: 80, fast: 160, normal: 240, slow: 380, cinema: 600 } as const;

/** How a control on a TV shows that it has the focus. */
export const focus = {
  scale: 1.04,
  ringWidth: 3,
  ringColor: colors.accent,
  glow: {
    shadowColor: colors.accent,
    shadowOpacity: 0.55,
    shadowRadius: 20,
    shadowOffset: { width: 0, height: 8 },
    elevation: 12,
  },
  duration: 160,
} as const;

export const motion = {
  focus: {
    in: { duration: timing.fast, scale: focus.scale },
    out: { duration: timing.fast, scale: 1 },
  },
  fade: {
    in: { duration: timing.normal, from: 0, to: 1 },
    out: { duration: timing.fast, from: 1, to: 0 },
  },
  overlay: {
    enter: { duration: timing.normal, translateY: 0, opacity: 1 },
    exit: { duration: timing.fast, translateY: 10, opacity: 0 },
  },
} as const;

export const density = { cozy: { rowHeight: 64, gridGutter: 16, posterGap: 14 } } as const;

/** Window widths from which a layout holds. */
export const breakpoints = { phone: 0, tablet: 600, tv: 1000 } as const;

export const posters = {
  sm: { w: 96, h: 144 },
  md: { w: 140, h: 210 },
  lg: { w: 180, h: 270 },
  xl: { w: 220, h: 330 },
  land: { w: 320, h: 180 },
} as const;

export const effects = { subtleBorderWidth: 1, strongBorderWidth: 2, cardOpacity: 0.94 } as const;

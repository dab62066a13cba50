import 'material-icons/iconfont/filled.css';
import type { MaterialIcon as GlyphName } from 'material-icons';
import type { CSSProperties } from 'react';

type Hyphenated<Name extends string> = Name extends `${infer Start}_${infer Rest}`
  ? `${Start}-${Hyphenated<Rest>}`
  : Name;

/** Names are written with hyphens: "favorite-border". */
export type MaterialIconName = Hyphenated<GlyphName>;

export interface MaterialIconProps {
  name: MaterialIconName;
  size?: number;
  color?: string;
  style?: CSSProperties;
}

/** Decoration only: what it means is said by the element that holds it. */
export function MaterialIcon({ name, size = 24, color, style }: MaterialIconProps) {
  // The glyph is the ligature of its name; the fixed box hides the letters while the font loads.
  const box: CSSProperties = { width: size, height: size, fontSize: size, flexShrink: 0, overflow: 'hidden' };
  return (
    <span aria-hidden className="material-icons" style={{ ...box, userSelect: 'none', color, ...style }}>
      {name.replaceAll('-', '_')}
    </span>
  );
}

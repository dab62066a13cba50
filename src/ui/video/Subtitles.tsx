import type { CSSProperties } from 'react';
import { plainSubtitle } from './plainSubtitle';

/** Texts over the picture, in lines as high as the picture allows. */
export function Subtitles({ texts }: { texts: readonly string[] }) {
  if (texts.length === 0) return null;
  return (
    <div style={styles.picture}>
      <div style={styles.texts}>
        {texts.map((text, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: two lines may be alike, and none moves
          <span key={index} style={styles.text}>
            {plainSubtitle(text)}
          </span>
        ))}
      </div>
    </div>
  );
}

/** Of a wide picture in a window of any shape: an upright phone has black bars above and below it. */
const HEIGHT = 'min(100cqh, 56.25cqw)';

const styles: Record<string, CSSProperties> = {
  picture: { position: 'absolute', inset: 0, containerType: 'size', pointerEvents: 'none' },
  texts: {
    position: 'absolute',
    insetInline: '8%',
    bottom: `calc(50cqh - 0.43 * ${HEIGHT})`,
    display: 'flex',
    flexDirection: 'column',
    alignItems: 'center',
    gap: '0.3cqh',
  },
  text: {
    fontSize: `max(15px, 0.054 * ${HEIGHT})`,
    fontWeight: 600,
    lineHeight: 1.25,
    whiteSpace: 'pre-line',
    textAlign: 'center',
    textWrap: 'balance',
    color: '#fff',
    // Readable on snow, too.
    textShadow: '0 0 0.12em #000, 0 0 0.12em #000, 0 0.06em 0.3em #000',
  },
};

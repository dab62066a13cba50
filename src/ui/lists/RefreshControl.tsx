import { type CSSProperties, useEffect, useEffectEvent, useRef } from 'react';
import { ActivityIndicator } from 'react-native';

export interface RefreshControlProps {
  refreshing: boolean;
  onRefresh?(): void;
  tintColor?: string;
}

const PULL_TO_REFRESH = 64;
// The sign follows the finger at half its speed, as if it hung on a spring.
const RESISTANCE = 0.5;

/** Give it to a list or scroll view as `refreshControl`: pulled down from its start, the content is loaded anew. */
export function RefreshControl({ refreshing, onRefresh, tintColor }: RefreshControlProps) {
  const signRef = useRef<HTMLDivElement>(null);
  const refresh = useEffectEvent(() => onRefresh?.());
  useEffect(() => {
    const sign = signRef.current;
    const scroller = sign?.parentElement;
    if (!sign || !scroller) return;
    let startedAt: number | null = null;
    let pulled = 0;
    const pull = (distance: number) => {
      pulled = Math.min(PULL_TO_REFRESH * 1.5, distance);
      sign.style.transform = pulled > 0 ? `translateY(${pulled}px)` : '';
    };
    const start = ({ touches }: TouchEvent) => {
      startedAt = scroller.scrollTop <= 0 ? (touches[0]?.clientY ?? null) : null;
    };
    const move = ({ touches }: TouchEvent) => {
      if (startedAt !== null) pull(Math.max(0, ((touches[0]?.clientY ?? 0) - startedAt) * RESISTANCE));
    };
    const end = ({ type }: TouchEvent) => {
      if (type === 'touchend' && pulled >= PULL_TO_REFRESH) refresh();
      startedAt = null;
      pull(0);
    };
    const events = { touchstart: start, touchmove: move, touchend: end, touchcancel: end };
    for (const [name, run] of Object.entries(events))
      scroller.addEventListener(name as 'touchstart', run, { passive: true });
    return () => {
      for (const [name, run] of Object.entries(events))
        scroller.removeEventListener(name as 'touchstart', run);
    };
  }, []);
  return (
    <div ref={signRef} style={refreshing ? { ...SIGN, top: 12 } : SIGN}>
      {/* Out of sight it would have the browser draw frame after frame. */}
      <ActivityIndicator animating={refreshing} color={tintColor} hidesWhenStopped={false} />
    </div>
  );
}

const SIGN: CSSProperties = { position: 'absolute', top: -40, left: 0, right: 0, zIndex: 1 };

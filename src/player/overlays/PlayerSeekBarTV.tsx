import { useEffect, useRef, useState } from 'react';
import { colors } from '../../core/theme/colors';
import { radii } from '../../core/theme/designTokens';
import { clock } from '../../native/clock';
import {
  createTVRemoteNavigationSession,
  normalizeTVRemoteNavigationEvent,
} from '../../tv/focus/normalizeTVRemoteNavigationEvent';
import { TvFocusableSurface } from '../../tv/kit';
import { StyleSheet, Text, type TvElement, tagOf, useRemoteEvents } from '../../ui/ui';
import { NO_TV_SEEK, resolveTVSeekBarStep } from '../control/resolveTVSeekBarStep';
import { SeekTrack, type TimelineLabels, TimelineRow } from './SeekTrack';

export interface PlayerSeekBarTVProps extends TimelineLabels {
  targetLabel: string;
  percent: number;
  /** A place is chosen and not taken yet. */
  hasPendingTarget: boolean;
  /** The action that up leads back to. Without one the bar cannot be reached. */
  nextFocusUp: number | undefined;
  onFocus(): void;
  onBlur(): void;
  onCommit(): void;
  onNodeChange(node: number | undefined): void;
  /** Milliseconds. */
  onStep(delta: number): void;
}

/** The seek bar for a remote: left and right move the place, OK takes it. */
export function PlayerSeekBarTV(props: PlayerSeekBarTVProps) {
  const { nextFocusUp, startLabel, endLabel, targetLabel, onNodeChange } = props;
  const surface = useRef<TvElement>(null);
  const [node, setNode] = useState<number>();
  const [isFocused, setFocused] = useState(false);
  const memory = useRef(NO_TV_SEEK);
  const [session] = useState(createTVRemoteNavigationSession);

  useRemoteEvents((event) => {
    // It follows all keys, so that it knows which one is held.
    const direction = normalizeTVRemoteNavigationEvent(event, { session, context: 'player' });
    if (!isFocused || (direction !== 'left' && direction !== 'right')) return;
    const step = resolveTVSeekBarStep({ direction, event, now: clock.now(), previous: memory.current });
    if (!step) return;
    memory.current = step.nextMemory;
    props.onStep(step.deltaMs);
  });

  useEffect(() => {
    const own = tagOf(surface.current);
    setNode(own);
    onNodeChange(own);
    return () => onNodeChange(undefined);
  }, [onNodeChange]);

  const canFocus = nextFocusUp !== undefined;
  return (
    <TimelineRow {...props}>
      <TvFocusableSurface
        ref={surface}
        accessibilityLabel={[startLabel, targetLabel, endLabel].join(' / ')}
        focusable={canFocus}
        isTVSelectable={canFocus}
        lowCost
        nextFocusDown={node}
        nextFocusLeft={node}
        nextFocusRight={node}
        nextFocusUp={nextFocusUp ?? node}
        onBlur={() => {
          memory.current = NO_TV_SEEK;
          setFocused(false);
          props.onBlur();
        }}
        onFocus={() => {
          setFocused(true);
          props.onFocus();
        }}
        onPress={props.onCommit}
        style={styles.surface}
        testID="player-seek-bar"
        // The one without a border at rest: the bar is not to look like a field to type in.
        variant="row"
      >
        {(isFocused || props.hasPendingTarget) && (
          <Text numberOfLines={1} style={[styles.target, { left: `${placeOfLabel(props.percent)}%` }]}>
            {targetLabel}
          </Text>
        )}
        <SeekTrack isFocused={isFocused} percent={props.percent} />
      </TvFocusableSurface>
    </TimelineRow>
  );
}

/** Above the place that it names, and never beyond the ends of the bar. */
const placeOfLabel = (percent: number) => Math.min(96, Math.max(4, percent));

const TARGET_WIDTH = 80;
const styles = StyleSheet.create({
  surface: {
    flex: 1,
    minHeight: 42,
    justifyContent: 'center',
    paddingHorizontal: 10,
    borderRadius: radii.md,
    backgroundColor: 'transparent',
  },
  target: {
    position: 'absolute',
    top: -2,
    width: TARGET_WIDTH,
    marginLeft: -TARGET_WIDTH / 2,
    color: colors.overlayText,
    fontSize: 13,
    lineHeight: 13,
    fontWeight: '800',
    fontVariant: ['tabular-nums'],
    textAlign: 'center',
  },
});

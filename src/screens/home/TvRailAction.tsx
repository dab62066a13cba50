/*
 * Draws the see-all button of a rail, which takes the focus only while its `UpperNeighbour` says
 * that it is in reach. The button lends its element to that object for measuring and subscribes to
 * the answer, so a change draws the button again without the rail around it.
 */
import { useSyncExternalStore } from 'react';
import { typography } from '../../core/theme/designTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import { TvFocusableSurface } from '../../tv/kit';
import { ArrowRightIcon } from '../../ui/icons/outlineIcons';
import { StyleSheet, Text } from '../../ui/ui';
import type { UpperNeighbour } from './UpperNeighbour';

export interface TvRailActionProps {
  label: string;
  /**
   * Has to be the same object that the rail feeds with focus changes, or the button never becomes
   * focusable.
   */
  place: UpperNeighbour;
  onPress(): void;
}

/** At the end of a rail's title. */
export function TvRailAction({ label, place, onPress }: TvRailActionProps) {
  const { accent } = useTheme();
  // `subscribe` and `get` go to React bare, so they must work without `this`.
  const { element, isInReach } = place;
  return (
    <TvFocusableSurface
      ref={element}
      accessibilityLabel={label}
      focusable={useSyncExternalStore(isInReach.subscribe, isInReach.get)}
      lowCost
      onPress={onPress}
      style={styles.action}
      surfaceStyle={styles.quiet}
      variant="button"
    >
      <Text style={[styles.label, { color: accent }]}>{label}</Text>
      <ArrowRightIcon aria-hidden color={accent} size={14} />
    </TvFocusableSurface>
  );
}

const styles = StyleSheet.create({
  action: { flexDirection: 'row', gap: 6, minHeight: 40 },
  // A filled button beside every title would draw the eye away from the tiles.
  quiet: { backgroundColor: 'transparent' },
  label: { ...typography.eyebrow, fontSize: 11 },
});

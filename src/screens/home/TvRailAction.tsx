import { typography } from '../../core/theme/designTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import { TvFocusableSurface } from '../../tv/kit';
import type { TvFocusableSurfaceProps } from '../../tv/surface/TvFocusableSurface';
import { ArrowRightIcon } from '../../ui/icons/outlineIcons';
import { StyleSheet, Text } from '../../ui/ui';

export interface TvRailActionProps
  extends Pick<TvFocusableSurfaceProps, 'ref' | 'focusable' | 'nextFocusRight' | 'onPress'> {
  label: string;
}

/** At the end of a rail's title. */
export function TvRailAction({ label, ...surface }: TvRailActionProps) {
  const { accent } = useTheme();
  return (
    <TvFocusableSurface
      {...surface}
      accessibilityLabel={label}
      lowCost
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

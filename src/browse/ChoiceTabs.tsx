/*
 * Lays a few choices out in rows of `columns` tabs and marks the one whose id equals `chosen`. It
 * keeps no state: a press only calls `onChoose`, and the mark moves when the caller passes a new
 * `chosen`. The marked tab alone gets `chosenRef` and, if `takesFocus` is set, the first focus.
 */
import type { Ref } from 'react';
import { isTV } from '../core/device/runtimePlatform';
import { colors } from '../core/theme/colors';
import { radii, spacing, surfaces, targets, typography } from '../core/theme/designTokens';
import { useTheme } from '../core/theme/ThemeProvider';
import { TVPressable } from '../tv/tiles/TVPressable';
import { StyleSheet, Text, type TvElement, type TvFocusProps, View } from '../ui/ui';

/**
 * Both focus targets go to every tab, whatever row it stands in.
 */
interface ChoiceTabsProps<Id extends string> extends Pick<TvFocusProps, 'nextFocusUp' | 'nextFocusDown'> {
  label: string;
  choices: readonly { id: Id; label: string }[];
  /**
   * If no choice has this id, no tab is marked, the ref stays empty and `takesFocus` has no
   * effect.
   */
  chosen: Id;
  onChoose(id: Id): void;
  /**
   * At least 1, since the number of rows is found by dividing by it.
   */
  columns: number;
  /** Long labels end in an ellipsis otherwise. */
  shrinks?: boolean;
  /** The remote begins here. */
  takesFocus?: boolean;
  chosenRef?: Ref<TvElement>;
}

/** One of a few choices that all stand on the screen. */
export function ChoiceTabs<Id extends string>(props: ChoiceTabsProps<Id>) {
  const { label, choices, chosen, onChoose, columns, shrinks, takesFocus, chosenRef } = props;
  const { accent, accentText } = useTheme();
  // Five choices in two columns give ceil(2.5) = 3 rows, cut at 0, 2 and 4. The last holds one
  // tab, which fills the whole width because tabs stretch. No choices give no rows.
  const rows = Array.from({ length: Math.ceil(choices.length / columns) }, (_, row) =>
    choices.slice(row * columns, (row + 1) * columns),
  );
  return (
    <View accessibilityLabel={label} accessibilityRole="tablist" style={styles.rows}>
      {rows.map((row) => (
        <View key={row[0]?.id} role="presentation" style={styles.row}>
          {row.map(({ id, label: text }) => {
            const isChosen = id === chosen;
            return (
              <TVPressable
                key={id}
                ref={isChosen ? chosenRef : undefined}
                accessibilityLabel={text}
                accessibilityRole="tab"
                accessibilityState={{ selected: isChosen }}
                hasTVPreferredFocus={takesFocus && isChosen}
                nextFocusDown={props.nextFocusDown}
                nextFocusUp={props.nextFocusUp}
                onPress={() => onChoose(id)}
                style={[styles.tab, isChosen && { backgroundColor: accent, borderColor: accent }]}
              >
                <Text
                  adjustsFontSizeToFit={shrinks}
                  minimumFontScale={0.75}
                  numberOfLines={1}
                  style={[styles.label, isChosen && { color: accentText }]}
                >
                  {text}
                </Text>
              </TVPressable>
            );
          })}
        </View>
      ))}
    </View>
  );
}

/**
 * `flex: 1` with `minWidth: 0` shares a row equally however long the labels are.
 */
const styles = StyleSheet.create({
  rows: { gap: spacing.sm },
  row: { flexDirection: 'row', gap: spacing.sm },
  tab: {
    flex: 1,
    minWidth: 0,
    minHeight: isTV ? 40 : targets.mobile.minSize,
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: spacing.sm,
    borderRadius: radii.md,
    ...surfaces.plate,
  },
  label: { ...typography.caption, maxWidth: '100%', fontWeight: '700', color: colors.text },
});

import { colors } from '../../core/theme/colors';
import { radii, spacing } from '../../core/theme/designTokens';
import { StyleSheet } from '../../ui/ui';

export const DRAWER_ROW_HEIGHT = 64;

/** The rows of the drawers over the picture. */
export const drawerRow = StyleSheet.create({
  row: {
    height: DRAWER_ROW_HEIGHT,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    paddingHorizontal: spacing.sm,
    borderRadius: radii.md,
  },
  texts: { flex: 1, minWidth: 0 },
  name: { color: colors.text, fontSize: 16, lineHeight: 21, fontWeight: '700' },
  note: { color: colors.textDim, fontSize: 13, lineHeight: 18 },
});

/*
 * Offers the icons in `PROVIDER_ICONS` as tiles and marks the one that equals `icon`. The choice
 * belongs to the parent: a press reports the name through `onChoose`, and the mark moves once the
 * new `icon` comes back.
 */
import { useTranslation } from 'react-i18next';
import { FieldCaption } from '../../browse/FieldCaption';
import { colors } from '../../core/theme/colors';
import { radii, spacing, surfaces } from '../../core/theme/designTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import { TVPressable } from '../../tv/tiles/TVPressable';
import { CheckIcon } from '../../ui/icons/outlineIcons';
import { MaterialIcon, StyleSheet, View } from '../../ui/ui';
import { PROVIDER_ICONS } from './providerForm';

export function IconPicker({ icon, onChoose }: { icon: string; onChoose(icon: string): void }) {
  const { t } = useTranslation();
  const { accent, accentSoft, accentText } = useTheme();
  return (
    <View>
      <FieldCaption>{t('welcome.selectIcon')}</FieldCaption>
      <View style={styles.tiles}>
        {PROVIDER_ICONS.map((name) => {
          // Compared by name, so an icon that is not in the list leaves every tile unmarked.
          const isChosen = name === icon;
          return (
            <TVPressable
              key={name}
              accessibilityLabel={name}
              accessibilityRole="button"
              accessibilityState={{ selected: isChosen }}
              onPress={() => onChoose(name)}
              style={[styles.tile, isChosen && { backgroundColor: accentSoft, borderColor: accent }]}
            >
              <MaterialIcon color={isChosen ? accent : colors.textDim} name={name} size={24} />
              {isChosen && (
                <View style={[styles.badge, { backgroundColor: accent }]}>
                  <CheckIcon color={accentText} size={10} strokeWidth={4} />
                </View>
              )}
            </TVPressable>
          );
        })}
      </View>
    </View>
  );
}

/**
 * Six tiles of 17% would need 102% of the row. Five need 85% plus four gaps, and `flexGrow` shares
 * out what remains. The badge is positioned absolutely, so a tile keeps its layout when chosen,
 * and its radius of 7 is half of 14, which makes it round.
 */
const styles = StyleSheet.create({
  tiles: { flexDirection: 'row', flexWrap: 'wrap', gap: spacing.sm },
  tile: {
    // Five a row: a sixth would not fit.
    flexGrow: 1,
    flexBasis: '17%',
    height: 46,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radii.md,
    ...surfaces.plate,
  },
  badge: {
    position: 'absolute',
    top: 3,
    right: 3,
    width: 14,
    height: 14,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 7,
  },
});

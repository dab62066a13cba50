/*
 * Draws one provider as a tile: name, state and facts on one side, buttons on the other. The
 * profile decides what is shown and which buttons exist, and each press goes to a callback of the
 * caller, so the tile changes nothing itself. Its buttons register with the settings frame under
 * keys made from the profile id, which lets the focus return to a certain button of a certain
 * provider.
 */
import { useTranslation } from 'react-i18next';
import { isTV } from '../../core/device/runtimePlatform';
import type { ProviderProfile } from '../../core/providerProfile';
import { colors } from '../../core/theme/colors';
import { radii, spacing, surfaces, targets, typography } from '../../core/theme/designTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import { TvFocusableSurface } from '../../tv/kit';
import { MaterialIcon, StyleSheet, Text, TVFocusGuideView, View } from '../../ui/ui';
import { getProfileDisplaySubtitle, listProviderFacts } from './providerFacts';
import { controlId, rowKey } from './SettingsFocus';
import { useSettingsFrame } from './SettingsFrame';
import { useRowText } from './useRowText';

interface ProviderTileProps {
  profile: ProviderProfile;
  /**
   * Shown as given and also put into the spoken labels, because the visible button texts are the
   * same on each tile.
   */
  name: string;
  isCurrent: boolean;
  /** Its editor is open. */
  isEdited: boolean;
  onEdit(): void;
  /**
   * Reached from a button that takes the place of the load button while credentials are missing.
   */
  onEnterCredentials(): void;
  onLoad(): void;
  onDelete(): void;
}

/**
 * The four callbacks are gathered in actions, apart from the data that is drawn.
 */
export function ProviderTile({ profile, name, isCurrent, isEdited, ...actions }: ProviderTileProps) {
  const { t, i18n } = useTranslation();
  const { accent, accentSoft } = useTheme();
  const text = useRowText();
  // The language is passed in for the values. Each labelKey doubles as the React key, so it must
  // occur once in the list; a value of null or undefined shows as a dash.
  const facts = listProviderFacts(profile, i18n.language);
  // Shared by the icon and the type pill, so both light up for the current provider.
  const color = isCurrent ? accent : colors.textDim;
  // Edit and delete are there for any provider. One that is not current gets a third button:
  // credentials if they are required, else load. The current one has two, since it is loaded
  // already, though its pill still warns when credentials are required.
  return (
    <View style={[styles.tile, isCurrent && { borderColor: accent }]}>
      <View style={styles.provider}>
        <View style={[styles.plate, isCurrent && { backgroundColor: accentSoft, borderColor: accent }]}>
          <MaterialIcon color={color} name="tv" size={22} />
        </View>
        <View style={styles.texts}>
          <View style={styles.line}>
            <Text
              numberOfLines={1}
              style={[text.title, styles.name, isCurrent && { color: accent, fontWeight: '900' }]}
            >
              {name}
            </Text>
            {profile.credentialsRequired ? (
              <Text numberOfLines={1} style={[styles.pill, styles.warning]}>
                {t('providerCredentialsRequiredShort')}
              </Text>
            ) : (
              <Text style={[styles.pill, { color }]}>{profile.type.toUpperCase()}</Text>
            )}
          </View>
          <Text numberOfLines={1} style={[text.subtitle, styles.dim]}>
            {getProfileDisplaySubtitle(profile)}
          </Text>
          {facts.length > 0 && (
            <View style={styles.facts}>
              {facts.map(({ labelKey, value }) => (
                <Text key={labelKey} style={styles.pill}>{`${t(labelKey)}: ${value ?? '-'}`}</Text>
              ))}
            </View>
          )}
        </View>
      </View>
      <TVFocusGuideView autoFocus style={styles.buttons}>
        <TileButton
          accessibilityLabel={`${t('settings.providerEdit.title')}: ${name}`}
          accessibilityState={{ expanded: isEdited }}
          id={controlId(profile.id, 'edit')}
          label={t('settings.providerEdit.title')}
          onPress={actions.onEdit}
        />
        {!isCurrent && profile.credentialsRequired && (
          <TileButton
            accessibilityLabel={t('settings.providerEdit.credentialsA11y', { name })}
            id={controlId(profile.id, 'credentials')}
            label={t('welcome.saveCredentials')}
            onPress={actions.onEnterCredentials}
            tone="warning"
          />
        )}
        {!isCurrent && !profile.credentialsRequired && (
          <TileButton
            accessibilityLabel={t('settings.loadProfileA11y', { name })}
            id={controlId(profile.id, 'load')}
            label={t('load')}
            onPress={actions.onLoad}
          />
        )}
        <TileButton
          accessibilityLabel={t('settings.deleteProfileA11y', { name })}
          id={controlId(profile.id, 'delete')}
          label={t('delete')}
          onPress={actions.onDelete}
          tone="danger"
        />
      </TVFocusGuideView>
    </View>
  );
}

interface TileButtonProps {
  /**
   * Has to be unique over all tiles, which is why callers build it from the profile id and the
   * action.
   */
  id: string;
  label: string;
  accessibilityLabel: string;
  /**
   * Set on the edit button, to tell whether the editor is open.
   */
  accessibilityState?: { expanded: boolean };
  /**
   * Also the name of a colour, used as the key into colors for the label. Danger changes the
   * background as well, warning just the text.
   */
  tone?: 'danger' | 'warning';
  onPress(): void;
}

/**
 * The ref comes from the frame under the row key of this id. The remaining props, the press and
 * the spoken label among them, go to the surface unchanged.
 */
function TileButton({ id, label, tone, ...props }: TileButtonProps) {
  const { getRefCallback } = useSettingsFrame();
  return (
    <TvFocusableSurface
      {...props}
      ref={getRefCallback(rowKey(id))}
      lowCost
      style={[styles.button, tone === 'danger' && styles.dangerous]}
      variant="button"
    >
      <Text numberOfLines={1} style={[styles.label, tone && { color: colors[tone] }]}>
        {label}
      </Text>
    </TvFocusableSurface>
  );
}

/**
 * On TV the provider starts at 270 wide and grows; if the buttons do not fit beside it they wrap
 * below, and their marginLeft of auto keeps them at the right edge. On a phone the tile is a
 * column and the buttons may wrap among themselves. A minWidth of 0 along the chain from provider
 * to name lets a long name be cut rather than widen the tile. In pill, fontSize stands after the
 * caption spread so that 11 wins.
 */
const styles = StyleSheet.create({
  tile: {
    flexDirection: isTV ? 'row' : 'column',
    // Three buttons with long names get a line of their own.
    flexWrap: isTV ? 'wrap' : 'nowrap',
    alignItems: isTV ? 'center' : 'stretch',
    gap: spacing.md,
    padding: spacing.md,
    borderRadius: radii.md,
    ...surfaces.card,
  },
  provider: {
    flexGrow: 1,
    flexShrink: 1,
    flexBasis: isTV ? 270 : 'auto',
    minWidth: 0,
    flexDirection: 'row',
    gap: spacing.md,
  },
  plate: {
    width: 44,
    height: 44,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radii.md,
    ...surfaces.plate,
  },
  texts: { flex: 1, minWidth: 0, gap: 2 },
  line: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
  name: { flexShrink: 1, minWidth: 0, color: colors.text, fontWeight: '700' },
  dim: { color: colors.textDim },
  facts: { flexDirection: 'row', flexWrap: 'wrap', gap: spacing.xs, marginTop: spacing.xs },
  pill: {
    ...typography.caption,
    fontSize: 11,
    paddingHorizontal: spacing.sm,
    paddingVertical: 1,
    borderRadius: radii.pill,
    color: colors.textDim,
    backgroundColor: colors.elevated,
  },
  warning: { color: colors.warning, backgroundColor: colors.warningSoft },
  buttons: {
    flexDirection: 'row',
    flexWrap: isTV ? 'nowrap' : 'wrap',
    justifyContent: 'flex-end',
    gap: spacing.md,
    marginLeft: 'auto',
  },
  button: { minHeight: isTV ? 48 : targets.mobile.minSize, minWidth: 88 },
  dangerous: { backgroundColor: colors.dangerSoft },
  label: { ...typography.body, color: colors.text, fontWeight: '700' },
});

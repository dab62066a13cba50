/*
 * Shows a modal that explains the weather service, asks for consent and then lets the user search
 * for a place. Until consent is given, an agree button stands where the search will be. Choosing a
 * place stores it and switches the weather on in one step, then leaves. Skipping and the system's
 * close request leave the weather settings as they were. All of these paths run through one
 * function, which marks the offer as handled before it calls the owner's onClose.
 */
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useSettings } from '../core/settings/SettingsProvider';
import type { WeatherLocation } from '../core/settings/weatherPreferences';
import { colors as themeColors } from '../core/theme/colors';
import { spacing } from '../core/theme/designTokens';
import { tvDialogLayout } from '../core/theme/layoutTokens';
import { FocusableButton, SettingsTextInput, TvFocusBoundary } from '../tv/kit';
import { textSize } from '../tv/tokens/textSize';
import { useTvPlatformMetrics } from '../tv/tokens/useTvPlatformMetrics';
import { Modal, ScrollView, StyleSheet, Text, useWindowFacts, View } from '../ui/ui';
import { usePlaceSearch } from './usePlaceSearch';

/** Asks for consent, then for the place whose weather is shown. Every way out counts as an answer to the offer. */
export function WeatherLocationEditor({ onClose }: { onClose(): void }) {
  const { t } = useTranslation();
  const { colors, weather, setWeather, markWeatherPromptHandled } = useSettings();
  const { width, height } = useWindowFacts();
  const { layout, typography } = useTvPlatformMetrics();
  // Lives in this component alone, so each newly mounted editor asks for consent again, even if a
  // place is already stored.
  const [hasConsent, setHasConsent] = useState(false);

  // The one way out. An exit that called onClose directly would leave the offer unanswered, and
  // the startup gate, whose onClose does nothing, relies on that mark to take the editor away.
  const leave = () => {
    markWeatherPromptHandled();
    onClose();
  };
  // Switches the weather on together with the place, so it is not enabled here without one.
  const choose = (location: WeatherLocation) => {
    setWeather({ enabled: true, location });
    leave();
  };
  // Takes the smaller of a fixed width and a share of the window. In height it leaves spacing.xl
  // free above and below; content taller than that scrolls inside the panel.
  const panel = {
    width: Math.min(tvDialogLayout.maxWidth, width * tvDialogLayout.maxViewportFraction),
    maxHeight: height - 2 * spacing.xl,
    backgroundColor: colors.surface,
    borderColor: colors.border,
    borderRadius: layout.panelRadius,
  };
  const text = [textSize(typography.description), { color: colors.textSecondary }];
  return (
    <Modal transparent animationType="fade" onRequestClose={leave} supportedOrientations={['landscape']}>
      <View style={styles.scrim}>
        <TvFocusBoundary
          autoFocus
          trapFocusDown
          trapFocusLeft
          trapFocusRight
          trapFocusUp
          style={[styles.panel, panel]}
        >
          <ScrollView contentContainerStyle={styles.content} style={styles.scroller}>
            <Text
              accessibilityRole="header"
              style={[styles.title, textSize(typography.bodyLarge), { color: colors.text }]}
            >
              {t('weather.title')}
            </Text>
            <Text style={text}>{t('weather.disclosure')}</Text>
            {hasConsent ? (
              <PlaceSearch onChoose={choose} />
            ) : (
              <FocusableButton
                fullWidth
                hasTVPreferredFocus
                label={t('weather.agree')}
                onPress={() => setHasConsent(true)}
              />
            )}
            {weather.location && (
              <Text style={text}>{t('weather.currentLocation', { location: weather.location.label })}</Text>
            )}
            <FocusableButton fullWidth label={t('weather.skip')} onPress={leave} variant="ghost" />
          </ScrollView>
        </TvFocusBoundary>
      </View>
    </Modal>
  );
}

/**
 * Mounted after consent, so the search hook does not exist before the user has agreed. It stores
 * nothing itself: a pick goes to onChoose, which saves the place and closes the editor.
 */
function PlaceSearch({ onChoose }: { onChoose(place: WeatherLocation): void }) {
  const { t } = useTranslation();
  const { colors, weather } = useSettings();
  const { layout, typography } = useTvPlatformMetrics();
  // The hook owns the typed text, the results and the message key. The keyboard's submit and the
  // button call the same search, but canSearch disables just the button.
  const { query, type, search, canSearch, isSearching, places, message } = usePlaceSearch();
  const text = [textSize(typography.description), { color: colors.textSecondary }];
  // A place survives switching the weather off, so it can be offered again here and turned back on
  // without a new search.
  const { location } = weather;
  return (
    <>
      <Text style={text}>{t('weather.locationHelp')}</Text>
      <SettingsTextInput
        accessibilityLabel={t('weather.locationPlaceholder')}
        autoCorrect={false}
        backgroundColor={colors.surfaceSecondary}
        borderColor={colors.border}
        focusedBorderColor={colors.primary}
        hasTVPreferredFocus
        maxLength={120}
        onChangeText={type}
        onSubmitEditing={search}
        placeholder={t('weather.locationPlaceholder')}
        placeholderTextColor={colors.textMuted}
        returnKeyType="search"
        style={[styles.field, { minHeight: layout.controlMinHeight, fontSize: typography.input }]}
        textColor={colors.text}
        value={query}
      />
      <FocusableButton
        disabled={!canSearch}
        fullWidth
        label={t(isSearching ? 'weather.searching' : 'weather.search')}
        onPress={search}
      />
      {message && (
        <Text accessibilityLiveRegion="polite" style={[text, { color: colors.text }]}>
          {t(message)}
        </Text>
      )}
      {location && (
        <FocusableButton
          fullWidth
          label={t('weather.useCurrent')}
          onPress={() => onChoose(location)}
          variant="ghost"
        />
      )}
      {places.map((place) => (
        <FocusableButton
          key={place.id}
          fullWidth
          label={place.label}
          onPress={() => onChoose(place)}
          variant="ghost"
        />
      ))}
    </>
  );
}

/**
 * The scrim takes its colour from the fixed theme, while panel and text colours come from the
 * settings and are added at render time. The scroller must be able to shrink, or long results
 * would be clipped by the panel's hidden overflow instead of scrolling.
 */
const styles = StyleSheet.create({
  scrim: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: themeColors.overlayScrim,
  },
  panel: { borderWidth: 1, overflow: 'hidden' },
  scroller: { flexShrink: 1, scrollPadding: spacing.xl },
  content: { padding: spacing.xl, gap: spacing.md },
  title: { fontWeight: '800' },
  field: { marginBottom: 0, textAlign: 'left', paddingHorizontal: spacing.lg },
});

/*
 * Shows the chosen place, its temperature and a matching icon in one row, and renders nothing
 * while weather is off, no place is set or no forecast has come. A hook follows the forecast for
 * the place in the settings and hands the latest snapshot to the badge. The snapshot's condition
 * code is mapped to a condition, which picks both the icon and the words of the accessibility
 * label. A stale snapshot is still shown, marked as cached beside the place.
 */
import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useSettings } from '../core/settings/SettingsProvider';
import type { WeatherLocation } from '../core/settings/weatherPreferences';
import { colors } from '../core/theme/colors';
import { spacing } from '../core/theme/designTokens';
import { tvOverlayInfoLayout } from '../core/theme/layoutTokens';
import { textSize } from '../tv/tokens/textSize';
import { useTvPlatformMetrics } from '../tv/tokens/useTvPlatformMetrics';
import {
  CloudFogIcon,
  CloudIcon,
  CloudLightningIcon,
  CloudRainIcon,
  CloudSnowIcon,
  SunIcon,
  ThermometerIcon,
} from '../ui/icons/outlineIcons';
import { type StyleProp, StyleSheet, Text, useWindowFacts, View, type ViewStyle } from '../ui/ui';
import type { WeatherSnapshot } from './ForecastCache';
import { followWeather } from './followWeather';
import { type WeatherCondition, weatherCondition } from './weatherCondition';

/**
 * Typed as a full record, so a condition added to WeatherCondition without an icon here does not
 * compile.
 */
const ICONS: Record<WeatherCondition, typeof SunIcon> = {
  thunder: CloudLightningIcon,
  snow: CloudSnowIcon,
  rain: CloudRainIcon,
  clear: SunIcon,
  cloudy: CloudIcon,
  fog: CloudFogIcon,
  unknown: ThermometerIcon,
};

/** `null` until there is a first forecast for the chosen place. */
function useCurrentWeather(): { location: WeatherLocation; snapshot: WeatherSnapshot } | null {
  const { enabled, location } = useSettings().weather;
  // The place is kept with its snapshot, so that a forecast can be matched against the place
  // chosen now.
  const [last, setLast] = useState<{ location: WeatherLocation; snapshot: WeatherSnapshot } | null>(null);
  useEffect(() => {
    // What followWeather returns becomes the effect's cleanup, which React runs before following
    // another place and on unmount.
    if (enabled && location) return followWeather(location, (snapshot) => setLast({ location, snapshot }));
  }, [enabled, location]);
  if (!enabled || !location || !last) return null;
  const { latitude, longitude } = last.location;
  // Just after a change of place, the state still holds the old place's forecast, which must not
  // appear under the new name. Coordinates are compared instead of objects, so a new object for
  // the same spot keeps its forecast.
  const isHere = latitude === location.latitude && longitude === location.longitude;
  return isHere ? { location, snapshot: last.snapshot } : null;
}

export interface WeatherBadgeProps {
  testIDPrefix?: string;
  color?: string;
  secondaryColor?: string;
  style?: StyleProp<ViewStyle>;
}

/** The weather of the chosen place, in one line. It keeps itself up to date and shows nothing while it knows nothing. */
export function WeatherBadge({
  testIDPrefix = 'weather',
  color = colors.overlayText,
  secondaryColor = colors.overlayTextSoft,
  style,
}: WeatherBadgeProps) {
  const { t } = useTranslation();
  const { width } = useWindowFacts();
  const { typography } = useTvPlatformMetrics();
  const weather = useCurrentWeather();
  // Stays below the hooks: React needs them called in the same order on each render.
  if (!weather) return null;

  const { location, snapshot } = weather;
  const condition = weatherCondition(snapshot.conditionCode);
  const Icon = ICONS[condition];
  const temperature = Math.round(snapshot.temperatureC);
  const summary = { location: location.label, temperature, condition: t(`weather.condition.${condition}`) };
  const text = [textSize(typography.bodyLarge), { color }];
  const { maxWidth, maxViewportFraction } = tvOverlayInfoLayout;
  return (
    <View
      accessibilityLabel={t('weather.summary', summary)}
      accessibilityRole="image"
      pointerEvents="none"
      style={[styles.row, { maxWidth: Math.min(maxWidth, width * maxViewportFraction) }, style]}
      testID={`${testIDPrefix}-badge`}
    >
      <Icon color={color} size={typography.bodyLarge} style={styles.whole} />
      <Text numberOfLines={1} style={[text, styles.place]} testID={`${testIDPrefix}-location`}>
        {snapshot.stale ? `${location.label} · ${t('weather.cached')}` : location.label}
      </Text>
      <Text numberOfLines={1} style={[text, styles.whole]} testID={`${testIDPrefix}-temperature`}>
        {temperature}°C
      </Text>
      <Text numberOfLines={1} style={[textSize(typography.caption), styles.whole, { color: secondaryColor }]}>
        MET Norway
      </Text>
    </View>
  );
}

/**
 * When the row is too narrow, the place name alone gives way and is cut; the icon, temperature and
 * credit keep their full width.
 */
const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm, flexShrink: 1, minWidth: 0 },
  place: { flexShrink: 1, minWidth: 0 },
  whole: { flexShrink: 0 },
});

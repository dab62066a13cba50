import type { ReactNode } from 'react';
import { airPlayRoutePicker } from '../../native/airPlayRoutePicker';
import { StyleSheet, View } from '../../ui/ui';

export interface AirPlayRoute {
  /** The player kit sends the stream there itself. */
  usesKitPicker: boolean;
  /** The device has the stream ready for it. */
  preparedSessionId: string | null;
}

interface AirPlayRoutePickerButtonProps {
  route: AirPlayRoute | undefined;
  /** The button that people see. A press on it prepares the stream where nothing is ready yet. */
  children: ReactNode;
}

/** Opens the system's list of AirPlay devices. Nothing is there on devices without one. */
export function AirPlayRoutePickerButton({ route, children }: AirPlayRoutePickerButtonProps) {
  if (!airPlayRoutePicker) return null;
  return (
    <View>
      {children}
      {route && (route.usesKitPicker || route.preparedSessionId) && (
        <airPlayRoutePicker.RoutePicker
          preparedSessionId={route.preparedSessionId}
          style={[StyleSheet.absoluteFill, styles.picker]}
        />
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  // The system's own button takes the touches.
  picker: { opacity: 0.01 },
});

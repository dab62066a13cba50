import type { ComponentType } from 'react';
import { nativeModule } from './nativeModules';

export interface AirPlayRoutePicker {
  /** Opens the list of AirPlay devices: for a stream that the device has prepared, or for what the player kit plays. */
  RoutePicker: ComponentType<{ preparedSessionId: string | null; style?: object }>;
}

export const airPlayRoutePicker = nativeModule('airPlayRoutePicker', () => null);

import { nativeModule } from './nativeModules';
import type { Off } from './off';

/** `null` means unknown. */
export interface NetworkReport {
  type: string;
  isConnected: boolean | null;
  ipAddress: string | null;
}

export interface NetworkState {
  /** A first report, then one for each change. */
  subscribe(run: (report: NetworkReport) => void): Off;
}

export const networkState = nativeModule('networkState');

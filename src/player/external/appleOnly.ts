import { buildVLPlayerKitPictureInPictureBlockedResult } from '../surface/playerKitCalls';

/** What only Apple devices answer. The session asks on every device. */
export const appleOnly = {
  stopAllStrataTSNativePlayback: () => false,
  requestVLPlayerKitInterfaceOrientation: async (_orientation: string) => false,
  setVLPlayerKitAirPlayEnabled: async (_enabled: boolean) =>
    buildVLPlayerKitPictureInPictureBlockedResult('vlplayerkit-airplay-ios-required'),
  VLPlayerKitAirPlayRoutePickerView: () => null,
};

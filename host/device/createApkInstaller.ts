import type { VLApkInstaller } from '../../src/native/apkInstaller';
import type { DeviceRecord } from '../../src/native/host/deviceRecord';

/** This computer installs no packages, but knows which one it would have. */
export function createApkInstaller({ updateServer, app }: DeviceRecord): VLApkInstaller {
  if (!updateServer) return { isPlayDistribution: true };
  return { getCurrentVersionCode: async () => app.androidVersionCode ?? '' };
}

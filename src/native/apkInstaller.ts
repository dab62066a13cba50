import { nativeModule } from './nativeModules';

/** Replaces the installed app as a whole. A device without an installer of its own can only open the package's address. */
export interface VLApkInstaller {
  /** True where a store, or nobody, brings new versions. */
  isPlayDistribution?: boolean;
  getCurrentVersionCode?(): Promise<number | string>;
  /** Installs nothing but an update of this app: for all else it rejects with the code "E_APK_REFUSED". */
  installApk?(contentAddress: string): Promise<void>;
}

export const apkInstaller = nativeModule('apkInstaller', () => ({ isPlayDistribution: true }));

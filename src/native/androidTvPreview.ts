import { nativeModule } from './nativeModules';

/** The app's own row on the home screen of the launcher. A device without such a row has no module. */
export interface VLAndroidTvPreview {
  /** Replaces what the row shows. */
  publishPayload(json: string): Promise<void>;
  clear(): Promise<void>;
}

export const androidTvPreview = nativeModule('androidTvPreview', () => null);

import { isTV } from '../core/device/runtimePlatform';
import { deviceFacts } from '../native/deviceFacts';

export type AndroidUpdateTarget = 'tv' | 'mobile';

const UPDATES = `${deviceFacts.updateServer ?? ''}/redizevodeziz/updates`;

export const ANDROID_TV_BASE_UPDATE_METADATA_URL = `${UPDATES}/download/android-tv.json`;
export const ANDROID_TV_BASE_APK_DOWNLOAD_URL = `${UPDATES}/app-tv`;
export const ANDROID_BASE_UPDATE_METADATA_URL = `${UPDATES}/download/android.json`;
export const ANDROID_BASE_APK_DOWNLOAD_URL = `${UPDATES}/app`;

const ENDPOINTS = {
  tv: { metadataUrl: ANDROID_TV_BASE_UPDATE_METADATA_URL, downloadUrl: ANDROID_TV_BASE_APK_DOWNLOAD_URL },
  mobile: { metadataUrl: ANDROID_BASE_UPDATE_METADATA_URL, downloadUrl: ANDROID_BASE_APK_DOWNLOAD_URL },
};

export const getAndroidUpdateTarget = (isTelevision = isTV): AndroidUpdateTarget =>
  isTelevision ? 'tv' : 'mobile';

export const getAndroidBaseUpdateEndpoints = (target = getAndroidUpdateTarget()) => ENDPOINTS[target];

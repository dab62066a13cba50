import { apkInstaller } from '../native/apkInstaller';
import { normalizeAndroidVersionCode } from './shouldPromptForAndroidBaseUpdate';

/** Null when the device cannot tell. */
export async function getCurrentAndroidVersionCode(): Promise<number | null> {
  try {
    return normalizeAndroidVersionCode(await apkInstaller?.getCurrentVersionCode?.());
  } catch {
    return null;
  }
}

import { translationService } from '../core/i18n/translationService';
import { logger } from '../core/logging/logger';
import { apkInstaller } from '../native/apkInstaller';
import { fileStore } from '../native/fileStore';
import { openUrl } from '../native/openUrl';
import { getAndroidBaseUpdateEndpoints } from './androidUpdateEndpoints';
import { isAndroidSelfHostedUpdateEnabled } from './isAndroidSelfHostedUpdateEnabled';
import type { AndroidUpdateMetadata } from './shouldPromptForAndroidBaseUpdate';
import { showStartupAlert } from './showStartupAlert';

const PACKAGE_TYPE = 'application/vnd.android.package-archive';

/** Replaces the app with the offered package; where that fails, the browser offers it. */
export async function installAndroidBaseApk(metadata?: AndroidUpdateMetadata | null): Promise<void> {
  if (!isAndroidSelfHostedUpdateEnabled()) return;
  const address = metadata?.downloadUrl || getAndroidBaseUpdateEndpoints().downloadUrl;
  const folder = apkInstaller?.installApk ? await fileStore.cacheDirectory().catch(() => null) : null;
  if (folder) {
    const file = `${folder}RedizevOdeziz-update.apk`;
    try {
      await fileStore.download(address, file, { headers: { accept: PACKAGE_TYPE } });
      await apkInstaller?.installApk?.(await fileStore.contentAddress(file));
      return;
    } catch (error) {
      const { code, status } = error as { code?: unknown; status?: number };
      logger.warn(status ? `APK download failed with HTTP ${status}` : 'APK installation failed', error);
      await fileStore.delete(file).catch(() => {});
      // Nobody should install by hand what is no update of this app.
      if (code === 'E_APK_REFUSED') {
        showStartupAlert(translationService.t('error'), translationService.t('unknownError'));
        return;
      }
    }
  }
  await openUrl(address).catch((error) => logger.warn('Nothing opened the address of the APK', error));
}

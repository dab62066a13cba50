import type { TFunction } from 'i18next';
import { logger } from '../core/logging/logger';
import { type ScriptUpdates, scriptUpdates } from '../native/scriptUpdates';
import { getAndroidUpdateTarget } from './androidUpdateEndpoints';
import { fetchAndroidBaseUpdateMetadata } from './fetchAndroidBaseUpdateMetadata';
import { getCurrentAndroidVersionCode } from './getCurrentAndroidVersionCode';
import { installAndroidBaseApk } from './installAndroidBaseApk';
import { isAndroidSelfHostedUpdateEnabled } from './isAndroidSelfHostedUpdateEnabled';
import {
  type AndroidUpdateMetadata,
  shouldPromptForAndroidBaseUpdate,
} from './shouldPromptForAndroidBaseUpdate';
import { showStartupAlert } from './showStartupAlert';

export interface UpdateCheckOptions {
  /** Also where people have switched the automatic check off. */
  force?: boolean;
  autoCheckEnabled?: boolean;
  /** Says so when there is nothing new, or nothing to be learnt. */
  notifyNoUpdate?: boolean;
}

type Outcome = 'offered' | 'none' | 'unavailable' | 'failed';

const NOTICES = {
  none: ['appUpdateNoneTitle', 'appUpdateNoneMessage'],
  unavailable: ['appUpdateUnavailableTitle', 'appUpdateUnavailableMessage'],
  failed: ['appUpdateCheckFailedTitle', 'appUpdateCheckFailedMessage'],
} as const;

/** Offers a new package or, where the installed one will do, newer scripts. Waits for no answer, and never rejects. */
export async function checkAndroidUpdate(t: TFunction, options: UpdateCheckOptions = {}): Promise<void> {
  const { force = false, autoCheckEnabled, notifyNoUpdate = false } = options;
  if (!isAndroidSelfHostedUpdateEnabled() || (!force && autoCheckEnabled === false)) return;
  const outcome = await lookForUpdate(t).catch((error): Outcome => {
    logger.warn('The check for updates failed', error);
    return 'failed';
  });
  if (outcome === 'offered' || !notifyNoUpdate) return;
  const [title, message] = NOTICES[outcome];
  showStartupAlert(t(title), t(message));
}

async function lookForUpdate(t: TFunction): Promise<Outcome> {
  if (!scriptUpdates?.isEnabled) return 'unavailable';
  await scriptUpdates.setExtraParam('target', getAndroidUpdateTarget());
  const metadata = await fetchAndroidBaseUpdateMetadata().catch(() => null);
  const installedCode = await getCurrentAndroidVersionCode();
  if (metadata && shouldPromptForAndroidBaseUpdate(scriptUpdates.runtimeVersion, metadata, installedCode))
    offerPackage(t, metadata);
  else if ((await scriptUpdates.check()).isAvailable) offerScripts(t, scriptUpdates);
  else return 'none';
  return 'offered';
}

function offerPackage(t: TFunction, metadata: AndroidUpdateMetadata): void {
  const { appVersion, runtimeVersion, androidVersionCode } = metadata;
  const version = appVersion || runtimeVersion || '';
  showStartupAlert(
    t('appBaseUpdateTitle'),
    t('appBaseUpdateMessage', {
      version: androidVersionCode ? `${version || 'Android'} (${androidVersionCode})` : version,
    }),
    [
      { text: t('appUpdateLater'), style: 'cancel' },
      { text: t('appBaseUpdateDownload'), onPress: () => void installAndroidBaseApk(metadata) },
    ],
    { cancelable: true },
  );
}

function offerScripts(t: TFunction, updates: ScriptUpdates): void {
  const update = () =>
    updates
      .fetch()
      .then(updates.reload)
      .catch((error) => logger.warn('The update failed', error));
  showStartupAlert(
    t('appUpdateTitle'),
    t('appUpdateMessage'),
    [
      { text: t('appUpdateLater'), style: 'cancel' },
      { text: t('appUpdateNow'), onPress: () => void update() },
    ],
    { cancelable: true },
  );
}

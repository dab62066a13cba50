import { apkInstaller } from '../native/apkInstaller';

/** False where a store, or nobody, brings new versions: then nothing of updates may be seen. */
export const isAndroidSelfHostedUpdateEnabled = (): boolean => apkInstaller?.isPlayDistribution !== true;

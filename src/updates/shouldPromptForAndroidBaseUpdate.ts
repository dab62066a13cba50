/** What the server says of its newest package. Any of it may be missing. */
export interface AndroidUpdateMetadata {
  androidVersionCode?: number | string;
  appVersion?: string;
  runtimeVersion?: string;
  downloadUrl?: string;
}

/** A whole number above 0, or null for whatever is none. */
export function normalizeAndroidVersionCode(code: unknown): number | null {
  const number = typeof code === 'number' ? Math.floor(code) : Number.parseInt(String(code), 10);
  return Number.isFinite(number) && number > 0 ? number : null;
}

const asText = (version: unknown) => String(version ?? '').trim();

/** Whether the installed app should be replaced as a whole; newer scripts would not be enough. */
export function shouldPromptForAndroidBaseUpdate(
  runtimeVersion: string | null,
  metadata: AndroidUpdateMetadata | null,
  installedCode: number | string | null,
): boolean {
  if (!metadata) return false;
  const offered = normalizeAndroidVersionCode(metadata.androidVersionCode);
  const installed = normalizeAndroidVersionCode(installedCode);
  if (offered !== null && installed !== null) return offered > installed;
  const [running, wanted] = [asText(runtimeVersion), asText(metadata.runtimeVersion)];
  if (running === '' || wanted === '') return false;
  return running !== wanted || offered !== null;
}
